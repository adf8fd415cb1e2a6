/*
 * Drives the expression parser, evaluator, bit format and constant folding through a stub table of
 * names. Each test first builds a TestNames, which registers itself as the source of variables and
 * functions, and then turns text into trees with Read. The trees are checked by what they evaluate
 * to, by the text they print and by the bits they write, since both forms must lead back to an
 * equal expression. The stub is declared before the trees, so it outlives them and is still
 * registered while they evaluate.
 */
#include "core/expressions/expression.h"

#include <map>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/memory/bit_stream.h"
#include "core/text/parser.h"

namespace {

// Variables a (1) to e (5), the functions SUM (0) and UNKNOWN's absence.
class TestNames : public ExpressionNames {
  public:
    // The registration is a plain pointer to this object, so the destructor has to take it back
    // before the object goes.
    TestNames() { SetExpressionNames(this); }
    ~TestNames() override { SetExpressionNames(nullptr); }

    // The expected results below are worked out from these values: a is 7, b is 0.5, c is "Oslo"
    // and d is the set {7}.
    std::map<int64_t, ExprValue> values{{1, ExprValue::OfInt(7)},
                                        {2, ExprValue::OfFloat(0.5f)},
                                        {3, ExprValue::OfText("Oslo")},
                                        {4, ExprValue::OfSet(ScriptVariableType::Int, {ExprValue::OfInt(7)})}};
    // Counts the function calls made, so that a test can tell folding without calls from folding
    // with them.
    int calls = 0;

    // Turns one letter into its id, so 'c' gives 'c' - 'a' + 1 = 3. Other names give 0, which
    // stands for not found, so no variable may have that id.
    int64_t FindVariable(std::string_view name) override {
        return name.size() == 1 && name[0] >= 'a' && name[0] <= 'd' ? name[0] - 'a' + 1 : 0;
    }
    bool FindFunction(std::string_view name, int64_t& id) override {
        // Here 0 is the valid id of SUM, so the returned bool and not the id tells whether the
        // name is known.
        id = 0;
        return name == "SUM";
    }
    bool ResolveLiteral(std::string_view name, int64_t& value) override {
        value = 1;
        return name == "true";
    }
    ScriptVariableType GetVariableType(int64_t id) override { return values[id].type; }
    ScriptVariableType GetElementType(int64_t id) override { return values[id].elementType; }
    ExprValue GetVariable(int64_t id) override { return values[id]; }
    // Makes b the one dynamic variable, so the folding test can see b replaced by its value while
    // a stays a name.
    bool IsDynamic(int64_t id) override { return id == 2; }
    ExprTypes GetCallTypes(int64_t, const Arguments&, bool) override { return {ScriptVariableType::Int}; }
    bool IsBuiltin(int64_t) override { return true; }
    bool TakesReference(int64_t, int) override { return false; }
    bool CallScriptFunction(int64_t, const Arguments& arguments, ExprValue& result) override {
        ++calls;
        int64_t sum = 0;
        // Evaluating an argument may come back into this method for a nested call: SUM(a, SUM(1,
        // 2), -b * 4) gives 7 + 3 - 2 = 8.
        for (const auto& argument : arguments) sum += argument->EvaluateInt();
        result = ExprValue::OfInt(sum);
        return true;
    }
    bool MayHandle(size_t) override { return true; }
    Unit* FindUnit(int64_t) override { return nullptr; }
    Unit* FindUnitByName(std::string_view) override { return nullptr; }
    Unit* FindUnitAt(Vec2) override { return nullptr; }
    int64_t GetUnitId(const Unit*) override { return 0; }
    Vec2 GetUnitPoint(const Unit*) override { return {}; }
};

std::unique_ptr<ExprNode> Read(const std::string& text, int flags = Parser::AnyExpression) {
    return Parser::FromText(text, "script").ReadExpression(flags);
}

}  // namespace

TEST(Expression, Evaluates) {
    TestNames names;
    // The results settle the edge cases: 7 / 2 stays whole, so 3 + 3.5 gives 6.500000, and
    // dividing by zero gives 0. Adding 7 to the set {7} changes nothing, so taking 7 away leaves
    // {}. #1 reads the variable with id 1, hence 7 + 1 = 8.
    const struct {
        const char* text;
        const char* result;
    } cases[] = {
        {"2 + 3 * 4 - 10 / 5", "12"},
        {"-(2 - 7) % 3", "2"},
        {"10 - 4 - 3", "3"},
        {"7 / 2 + 7 / 2.0", "6.500000"},
        {"5 / 0 + 5.0 / 0 + 5 % 0", "0.000000"},
        {"9223372036854775807", "9223372036854775807"},
        {"1 < 2 && 2 >= 3 || a == 7", "1"},
        {"SUM(a, SUM(1, 2), -b * 4)", "8"},
        {"\"Port \" + c + 1", "Port Oslo1"},
        {"c == \"Oslo\"", "1"},
        {"@(0.25, 0.5) * 2", "(0.500000, 1.000000)"},
        {"{1, 2} + 3", "{1, 2, 3}"},
        {"d + a - 7", "{}"},
        {"{3, 4} == {3, 4}", "1"},
        {"{}", "{}"},
        {"true", "1"},
        {"#1 + 1", "8"},
    };
    for (const auto& c : cases) {
        auto node = Read(c.text);
        ASSERT_TRUE(node) << c.text;
        EXPECT_EQ(node->EvaluateText(), c.result) << c.text;
        // The type a node announces without being evaluated must be the one its value then has.
        EXPECT_EQ(node->GetType(), node->Evaluate().type) << c.text;

        // Written as text or as bits it says the same.
        auto again = Read(node->Text());
        ASSERT_TRUE(again) << node->Text();
        EXPECT_EQ(again->EvaluateText(), c.result) << node->Text();
        BitStream stream;
        node->WriteBits(stream);
        ExprNode carried;
        ASSERT_TRUE(carried.ReadBits(stream));
        EXPECT_EQ(stream.BitsLeft(), 0u);
        EXPECT_TRUE(ExprNode::Equals(node.get(), &carried)) << c.text;
        // With the last byte missing the reader has to report failure instead of accepting a
        // partial tree.
        BitStream cut(stream.Data(), stream.ByteCount() - 1);
        EXPECT_FALSE(carried.ReadBits(cut)) << c.text;
    }
}

TEST(Expression, EndsWhereItsTextEnds) {
    TestNames names;
    const struct {
        const char* text;
        int flags;
        const char* rest;  // null: no expression
    } cases[] = {
        {"a += 3", Parser::AnyExpression, "+="},         {"a ++", Parser::AnyExpression, "++"},
        {"a = 3", Parser::AnyExpression, "="},           {"a > 5 -> x", Parser::BooleanExpression, "->"},
        {"a + 5 x", Parser::BooleanExpression, nullptr}, {"a + 5 x", Parser::CoerceToBoolean, "x"},
        {"DAMAGED x", Parser::CoerceToBoolean, nullptr}, {"50% x", Parser::AnyExpression, "%"},
        {"a % 5 x", Parser::AnyExpression, "x"},         {"(a > 3", Parser::AnyExpression, nullptr},
        {"\"open", Parser::AnyExpression, nullptr},      {"SUM(1,", Parser::AnyExpression, nullptr},
        {"+ 5", Parser::AnyExpression, nullptr},
    };
    for (const auto& c : cases) {
        Parser reader = Parser::FromText(c.text, "script");
        auto node = reader.ReadExpression(c.flags);
        EXPECT_EQ(node != nullptr, c.rest != nullptr) << c.text;
        // After success the next word is what follows the expression. After failure the reader
        // must stand where it began, so "(a > 3" gives "(a"; a text without a space is expected
        // back whole, as find then returns npos.
        EXPECT_EQ(reader.ReadWord(),
                  c.rest ? c.rest : std::string_view(c.text).substr(0, std::string(c.text).find(' ')))
            << c.text;
    }
}

TEST(Expression, HostileOnesAreTooDeepAndOthersSurviveASave) {
    TestNames names;
    auto repeat = [](const std::string& text, int times) {
        std::string all;
        for (int i = 0; i < times; i++) all += text;
        return all;
    };
    // Deep enough to exhaust the stack if parsing or freeing a tree recursed once per level
    // without a limit.
    constexpr int Many = 300'000;
    for (const std::string& hostile :
         {repeat("(", Many) + "1", repeat("-", Many) + "1", repeat("{", Many), "a" + repeat("+a", Many),
          repeat("a+(", Many) + "a", "1" + repeat("*a", Many), repeat("SUM(", Many), "a" + repeat("&&a", Many)}) {
        SCOPED_TRACE(hostile.substr(0, 8));
        // Keeps the complaints out of the test output. The capture must be ended in each round, as
        // gtest allows one at a time.
        testing::internal::CaptureStderr();
        EXPECT_FALSE(Read(hostile));
        // A condition that is refused counts as not met, and the skipping must still find the
        // ENDIF behind it.
        Parser file = Parser::FromText("IF " + hostile + " ignored ENDIF after", "definitions");
        file.SkipConditionals();
        EXPECT_EQ(file.ReadWord(), "after");
        testing::internal::GetCapturedStderr();
    }
    // The first text has 1 + (DeepestExpression - 1) operands and must still be read.
    for (const std::string& deep :
         {"a" + repeat("+a", DeepestExpression - 1), repeat("-(", 299) + "a" + repeat(")", 299)}) {
        auto node = Read(deep);
        ASSERT_TRUE(node);
        // Printing puts inner operations in brackets, so the flat chain comes back as nested ones
        // and has to fit the limit in that form too.
        auto again = Read(node->Text());
        ASSERT_TRUE(again);
        BitStream stream;
        again->WriteBits(stream);
        ExprNode carried;
        ASSERT_TRUE(carried.ReadBits(stream));
        EXPECT_EQ(carried.EvaluateInt(), node->EvaluateInt());
    }
}

TEST(Expression, FoldsWhatItIsToldTo) {
    TestNames names;
    auto node = Read("a + b * (2 + 2) + SUM(1, 1)");
    // Without flags just the constant part folds: 2 + 2 becomes 4, while b, a and the call stay.
    node->Simplify();
    EXPECT_EQ(node->Text(), "(a + (b * 4)) + SUM(1, 1)");
    // Now b counts as known, so b * 4 becomes 0.5 * 4 = 2.000000. SUM(1, 1) stays although its
    // arguments are constant, and no call was made.
    node->Simplify(true);
    EXPECT_EQ(node->Text(), "(a + 2.000000) + SUM(1, 1)");
    EXPECT_EQ(names.calls, 0);
    auto copy = node->Clone();
    // All flags together leave a single constant, 7 + 2 + 2 = 11. The copy made before must not
    // change with it.
    node->Simplify(true, true, true);
    EXPECT_TRUE(node->IsConstant());
    EXPECT_EQ(node->EvaluateInt(), 11);
    EXPECT_FALSE(copy->IsConstant());
    int64_t number = 0;
    EXPECT_TRUE(Read("60 * 60")->FoldConstantInt(number));
    EXPECT_EQ(number, 3600);
    EXPECT_FALSE(Read("a")->FoldConstantInt(number));
}

TEST(Expression, UnknownNamesKeepTheirTextAndGiveNothing) {
    TestNames names;
    auto node = Read("nobody + NOTHING(a)");
    ASSERT_TRUE(node);
    EXPECT_EQ(node->EvaluateInt(), 0);
    EXPECT_EQ(node->Text(), "nobody + NOTHING(a)");
}
