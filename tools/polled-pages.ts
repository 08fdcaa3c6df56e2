/**
 * The house rule for journeys: a page shows what happened a moment later, on a busy machine long after. What is read from
 * it once, on the way into `expect`, fails there now and then; `expect.poll` reads until it is so.
 */
interface Node {
  type: string
  name?: string
  callee?: Node
  arguments?: Node[]
}

interface RuleContext {
  report(fault: { node: unknown; message: string }): void
}

export default {
  meta: { name: 'pages' },
  rules: {
    polled: {
      create(context: RuleContext) {
        const message = 'Use expect.poll. What may be done only once gets a name first.'
        return {
          CallExpression: (node: Node) =>
            node.callee?.name === 'expect' &&
            node.arguments?.[0]?.type === 'AwaitExpression' &&
            context.report({ node, message }),
        }
      },
    },
  },
}
