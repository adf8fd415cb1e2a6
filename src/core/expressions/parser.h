#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "core/expressions/expression.h"

// Reads expressions out of a text:
//     12  0.5  "text"  @(0.25, 0.5)  {1, 2}  Name  #7  Call(a, b)  -a  (a)  a * b / c % d + e - f
//     a == b  !=  <  >  <=  >=  &&  ||
// An operator that begins an assignment (+= ++ and their kin) or a binding (->) ends the expression.
struct ExpressionParser {
    std::string_view text;
    size_t position = 0;
    std::function<const int64_t*(std::string_view name)> findConstant;  // none: names stay names
    std::string error;                                                  // of the last failure

    // Null when there is none; the position is then anywhere.
    std::unique_ptr<ExprNode> Parse();

  private:
    using Node = std::unique_ptr<ExprNode>;
    void SkipBlanks();
    bool Take(std::string_view symbol);
    ExprOperator TakeOperator(int level);
    Node ParseLevel(int level);
    Node ParseUnary();
    Node ParseOperand();
    Node ParseNumber();
    Node ParseText();
    Node ParsePoint();
    Node ParseName();
    bool ParseList(char close, ExprNode& owner);
    Node Fail(const char* message);

    int m_depth = 0;
};
