/**
 * The house rules for money. `readMoney` alone makes amounts of what people write: whoever takes the commas out of "2,5"
 * pays 25, and whoever multiplies what is left pays a hundred times as much. And `Exact` alone multiplies copper with
 * rates: 50 × 1.15 is a little less than 57.5 in floating point, so that one price rounds up and the next one down.
 * Other numbers have `readNumber`: where such fields are, or what was typed there is read, `Number` would make 7 of "7.000"
 * and nought of nothing.
 */
interface Node {
  type: string
  name?: string
  value?: unknown
  operator?: string
  regex?: { pattern: string }
  callee?: Node
  object?: Node
  property?: Node
  arguments?: readonly Node[]
  left?: Node
  right?: Node
  source?: Node
}

const isNumber = (node?: Node) =>
  node?.type === 'CallExpression' && ['Number', 'parseFloat', 'parseInt'].includes(node.callee?.name ?? '')

/** `text.replaceAll(',', '')`, `text?.replace(/\D/g, '')` */
function takesAway(node?: Node): boolean {
  const [, by] = node?.arguments ?? []
  return /^replace(All)?$/.test(node?.callee?.property?.name ?? '') && by?.value === ''
}

function readsNumber(call: Node): boolean {
  const what = call.arguments?.[0]
  return isNumber(call)
    ? takesAway(what)
    : takesAway(call) && /^(?:\\D|\[\^(?:\\d|0-9)\])/.test(what?.regex?.pattern ?? '')
}

const rate = /(?:rate|multiplier|premium|percent|permille|bps)s?$/i
const money = /copper|price/i

/** All that a product or quotient is made of. */
function operandsOf(node?: Node): Node[] {
  if (!node) return []
  const isProduct = node.type === 'BinaryExpression' && /^[*/]$/.test(node.operator ?? '')
  return isProduct ? [...operandsOf(node.left), ...operandsOf(node.right)] : [node]
}

const nameOf = ({ name, property, callee }: Node): string => name ?? property?.name ?? (callee ? nameOf(callee) : '')

/** A rate times whatever has a name, and copper times a factor, or times 1.15. */
function isRated(node: Node): boolean {
  const operands = operandsOf(node)
  const names = operands.map(nameOf).filter(Boolean)
  const isFraction = ({ value }: Node) => typeof value === 'number' && !Number.isInteger(value)
  return names.some((name) => money.test(name))
    ? operands.some(isFraction) || names.some((name) => /factor$/i.test(name) || rate.test(name))
    : names.length > 1 && names.some((name) => rate.test(name))
}

const figures = /\/(?:number-input|money-input|coin-amount-field|read-number|read-money)\.tsx?$/

interface RuleContext {
  report(fault: { node: unknown; message: string }): void
}

export default {
  meta: { name: 'money' },
  rules: {
    exact: {
      create(context: RuleContext) {
        const message = 'Multiply copper with rates by Exact of #model/base/money/exact.ts, and round it there.'
        return { BinaryExpression: (node: Node) => isRated(node) && context.report({ node, message }) }
      },
    },
    'one-reader': {
      create(context: RuleContext) {
        const message = 'Read money with readMoney or readCoinCount of #model/base/money/read-money.ts.'
        return {
          CallExpression: (node: Node) => readsNumber(node) && context.report({ node, message }),
          BinaryExpression: (node: Node & { right: Node }) =>
            node.operator === '*' &&
            node.right.value === 100 &&
            isNumber(node.left) &&
            context.report({ node, message }),
        }
      },
    },
    'typed-numbers': {
      create(context: RuleContext) {
        const message = 'Read what was typed with readNumber of #model/base/money/read-number.ts.'
        let hasFigures = false
        return {
          ImportDeclaration: ({ source }: Node) => {
            hasFigures ||= figures.test(String(source?.value))
          },
          CallExpression: (node: Node) => {
            const isText = /^(?:Identifier|MemberExpression)$/.test(node.arguments?.[0]?.type ?? '')
            if (hasFigures && isText && isNumber(node)) context.report({ node, message })
          },
        }
      },
    },
  },
}
