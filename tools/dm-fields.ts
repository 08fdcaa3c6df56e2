/** The house rule for secrets: what a record calls the DM's, players never get. */
interface Node {
  key: { name?: string }
  value: { type: string; callee?: { name?: string } }
}

/** An event that is the DM's isn't shown at all, and the reason for an answer only where the DM ticks that. */
const shown = ['dmOnly', 'dmReason']

interface RuleContext {
  report(fault: { node: unknown; message: string }): void
}

export default {
  meta: { name: 'secrets' },
  rules: {
    'dm-fields': {
      create: (context: RuleContext) => ({
        Property(node: Node) {
          const { key, value } = node
          if (!/^dm[A-Z]/.test(key.name ?? '') || shown.includes(key.name ?? '')) return
          if (value.type === 'CallExpression' && value.callee?.name !== 'dmOnly')
            context.report({ node, message: 'Players get this field, too: wrap its schema in dmOnly(…).' })
        },
      }),
    },
  },
}
