/**
 * The house rule for money: `readMoney` alone makes amounts of what people write. Whoever takes the commas out of "2,5"
 * pays 25, and whoever multiplies what is left pays a hundred times as much.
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

interface RuleContext {
  report(fault: { node: unknown; message: string }): void
}

export default {
  meta: { name: 'money' },
  rules: {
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
  },
}
