#!/usr/bin/env python3
"""Writes src/units/unbuilt.cpp anew: a stub for every function that the headers of src/units declare and no source
defines. Run it in the root after building something there."""
import pathlib, re, subprocess, sys

root = pathlib.Path("src")
strip = lambda t: re.sub(r"/\*.*?\*/|//[^\n]*", "", t, flags=re.S)

def split(params):
    out, depth, cur = [], 0, ""
    for c in params:
        if c in "<({[": depth += 1
        if c in ">)}]": depth -= 1
        if c == "," and depth == 0: out.append(cur); cur = ""
        else: cur += c
    if cur.strip(): out.append(cur)
    return out

def plain(param):
    p = re.sub(r"=.*", "", param, flags=re.S).strip()
    m = re.match(r"^(.*[\s*&>])(\w+)$", p, re.S)
    if m and m[1].strip() not in ("const", "unsigned", "struct", "::") and m[2] not in ("int", "float", "char", "bool", "double"):
        p = m[1]
    return re.sub(r"\s+", " ", p).strip().replace(" &", "&").replace(" *", "*")

def key(name, params): return name + "(" + ",".join(plain(p) for p in split(params)) + ")"

def body_free(text):
    """Only what stands outside of braces."""
    out, depth = [], 0
    for c in text:
        if c == "{": depth += 1
        if depth == 0: out.append(c)
        if c == "}":
            depth -= 1
            if depth == 0: out.append(";")
    return "".join(out)

defined = set()
for path in root.rglob("*"):
    if path.suffix not in (".cpp", ".h") or path == root / "units/unbuilt.cpp": continue
    text = strip(path.read_text(errors="replace"))
    for m in re.finditer(r"(?m)^[A-Za-z_][\w:<>,&*\s]*?[\s&*](\w+)\(([^;{}]*?(?:\{\}[^;{}]*?)*)\)\s*(?:const\s*)?\{", text):
        defined.add(key(m[1], m[2]))

headers, stubs = [], []
for path in sorted((root / "units").glob("*.h")):
    headers.append(path.name)
    text = strip(path.read_text())
    text = re.sub(r"(?m)^\s*#.*$", "", text)
    text = re.sub(r"=\s*\{\}", "= 0", text)
    text = body_free(text)
    for statement in text.split(";"):
        s = re.sub(r"\s+", " ", statement).strip()
        m = re.match(r"^((?!extern|struct|class|enum|using|constexpr|inline|template|typedef|return|static)[\w:<>,&* ]+?[ &*])(\w+)\((.*)\)$", s)
        if not m or "operator" in s: continue
        result, name, params = m[1].strip(), m[2], m[3]
        k = key(name, params)
        if k in defined: continue
        given = ", ".join(plain(p) for p in split(params))
        if result == "void": stubs.append(f"void {name}({given}) {{ UNBUILT(); }}\n")
        elif result.endswith("&"): stubs.append(f"{result} {name}({given}) {{\n    UNBUILT();\n    static {result[:-1].replace('const ', '')} none;\n    return none;\n}}\n")
        else: stubs.append(f"{result} {name}({given}) {{\n    UNBUILT();\n    return {{}};\n}}\n")

target = root / "units/unbuilt.cpp"
if stubs:
    text = '#include "core/unbuilt.h"\n\n#include "core/color.h"\n#include "nav/route.h"\n' + "".join(f'#include "units/{h}"\n' for h in headers) + "\n" + "".join(stubs)
    target.write_text(text)
    subprocess.run(["clang-format", "-i", str(target)])
elif target.exists(): target.unlink()
print(len(stubs), "functions of src/units are still to be built")
