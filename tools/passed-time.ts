/**
 * The house rule for pauses and patience: the clock of a device is set, above all after it slept. Whoever waits by it until
 * "300 ms after the last time" may wait for hours.
 */
interface Node {
  type: string
  name?: string
  operator?: string
  callee?: Node
  object?: Node
  property?: Node
  left?: Node
  right?: Node
}

const isClock = (node?: Node) =>
  node?.type === 'CallExpression' && node.callee?.object?.name === 'Date' && node.callee.property?.name === 'now'

interface RuleContext {
  report(fault: { node: unknown; message: string }): void
}

export default {
  meta: { name: 'time' },
  rules: {
    passed: {
      create(context: RuleContext) {
        const message = 'Measure with performance.now(): a clock may be set back meanwhile.'
        return {
          BinaryExpression: (node: Node) =>
            /^[-<>]/.test(node.operator ?? '') &&
            (isClock(node.left) || isClock(node.right)) &&
            context.report({ node, message }),
        }
      },
    },
  },
}
