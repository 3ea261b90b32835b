// The instructions that scripts are compiled to. Each is 8 bytes: what to do and up to three
// operands a, b and c, or a and one long operand d. Operands are registers unless the table says
// otherwise; "k" is a constant, "n" a number among the constants, "p" a property (its cache).
#pragma once

#include <cstdint>

// clang-format off
#define JS_OPCODES(OP)                                                                          \
  /* Values */                                                                                  \
  OP(LoadConstant)      /* a = k[d] */                                                          \
  OP(Move)              /* a = b */                                                             \
  OP(LoadThis)          /* a = this */                                                          \
  OP(LoadCallee)        /* a = the function that runs */                                        \
  /* Variables */                                                                               \
  OP(GetGlobal)         /* a = the global property p[d]; ReferenceError when there is none */   \
  OP(GetGlobalType)     /* the same for typeof: undefined when there is none */                 \
  OP(GetGlobalToChange) /* the same for ++ and +=, with another message */                      \
  OP(PutGlobal)         /* global property p[d] = a */                                          \
  OP(GetScoped)         /* a = slot c of the scope b steps out */                               \
  OP(PutScoped)         /* slot c of the scope b steps out = a */                               \
  OP(GetByName)         /* a = the variable called k[d], wherever it is */                      \
  OP(GetByNameType)     /* the same for typeof */                                               \
  OP(GetByNameToChange) /* the same for ++ and += */                                            \
  OP(GetCalleeByName)   /* the same to call it: a + 1 = its `this` */                           \
  OP(PutByName)         /* the variable called k[d] = a */                                      \
  OP(FindByName)        /* a = the scope that has the variable called k[d] */                   \
  OP(PutFound)          /* the variable called k[d] in the scope a + 1 = a */                   \
  OP(DeleteByName)      /* a = delete the variable called k[d] */                               \
  OP(DeclareVariable)   /* var k[d] in a program */                                             \
  OP(DeclareFunction)   /* function k[d], which is a, in a program */                           \
  /* Scopes */                                                                                  \
  OP(SaveScope)         /* a = the scope */                                                     \
  OP(RestoreScope)      /* the scope = a */                                                     \
  OP(EnterScope)        /* a new scope with the layout d */                                     \
  OP(EnterWith)         /* a new scope with the object a and the layout d */                    \
  OP(MapArguments)      /* the arguments object a shares this scope's parameters */             \
  /* Properties */                                                                              \
  OP(GetField)          /* a = b.p[c] */                                                        \
  OP(GetLength)         /* a = b.length, p[c] */                                                \
  OP(GetMethod)         /* a = b.p[c], a + 1 = b */                                             \
  OP(PutField)          /* a.p[c] = b */                                                        \
  OP(GetElement)        /* a = b[c] */                                                          \
  OP(GetMethodElement)  /* a = b[c], a + 1 = b */                                               \
  OP(PutElement)        /* a[b] = c */                                                          \
  OP(DeleteElement)     /* a = delete b[c] */                                                   \
  OP(RequireObject)     /* TypeError when a has no properties */                                \
  /* Operators: a = b op c */                                                                   \
  OP(Add) OP(Subtract) OP(Multiply) OP(Divide) OP(Modulo)                                       \
  OP(LShift) OP(RShift) OP(ZeroFillRShift) OP(BitAnd) OP(BitOr) OP(BitXor)                      \
  /* The same with the number c */                                                              \
  OP(AddNumber) OP(SubtractNumber) OP(MultiplyNumber) OP(DivideNumber) OP(ModuloNumber)         \
  OP(LShiftNumber) OP(RShiftNumber) OP(ZeroFillRShiftNumber)                                    \
  OP(BitAndNumber) OP(BitOrNumber) OP(BitXorNumber)                                             \
  OP(Less) OP(LessEqual) OP(Greater) OP(GreaterEqual)                                           \
  OP(Equal) OP(StrictEqual) OP(In) OP(InstanceOf)                                               \
  /* a = op b */                                                                                \
  OP(ToNumber) OP(Negate) OP(BitNot) OP(Not) OP(TypeOf)                                         \
  OP(Increment)         /* a = b as a number + 1 */                                             \
  OP(Decrement)                                                                                 \
  /* Jumps: d instructions on from the next one */                                              \
  OP(Jump)                                                                                      \
  OP(JumpIfTrue)        /* a */                                                                 \
  OP(JumpIfFalse)                                                                               \
  /* These compare a and b; when the result is c, the jump in the next instruction is taken */  \
  OP(TestLess) OP(TestLessEqual) OP(TestGreater) OP(TestGreaterEqual)                           \
  OP(TestEqual) OP(TestStrictEqual)                                                             \
  OP(TestLessNumber)    /* a < n[b] */                                                          \
  OP(TestLessEqualNumber) OP(TestGreaterNumber) OP(TestGreaterEqualNumber)                      \
  OP(TestStrictEqualNumber)                                                                     \
  /* Calls: the function in a, `this` in a + 1, b arguments after it; the result goes to c */   \
  OP(Call)                                                                                      \
  OP(CallMethod)        /* with the `this` that stands there; Call takes the global object */   \
  OP(New)                                                                                       \
  OP(Return)            /* a */                                                                 \
  OP(ReturnUndefined)                                                                           \
  OP(Throw)             /* a */                                                                 \
  OP(ThrowNoReference)  /* something was assigned to that can't be */                           \
  OP(GetException)      /* a = what was thrown */                                               \
  /* Objects */                                                                                 \
  OP(NewObject)         /* a = {} */                                                            \
  OP(NewArray)          /* a = [] */                                                            \
  OP(AppendElement)     /* b, a hole perhaps, at the end of the array a */                      \
  OP(NewFunction)       /* a = the function number d, in this scope */                          \
  OP(NewRegExp)         /* a = the regular expression number d */                               \
  /* for-in */                                                                                  \
  OP(ListNames)         /* a = the names of the properties of b */                              \
  OP(NextName)          /* a = the next name of the list b; after the last, the jump is taken */
// clang-format on

enum class JSOpcode : std::uint16_t {
#define OP(name) name,
  JS_OPCODES(OP)
#undef OP
};

struct JSInstruction {
  JSOpcode op;
  std::uint16_t a;
  union {
    struct {
      std::uint16_t b;
      std::uint16_t c;
    };
    std::int32_t d;
  };
};
static_assert(sizeof(JSInstruction) == 8);
