import { movement, purseName, recordRule } from './review-rule.ts'

export const serviceReview = recordRule({
  kind: 'service',
  type: 'services',
  records: ({ journal }) => journal.services?.orders,
  waits: ['requested'],
  words: ({ purseId, terms: { offer, item, npcName, priceCopper }, history }, table) => {
    const at = history.find(({ status }) => status === 'requested')?.at
    return {
      who: purseName(table, purseId, 'A character'),
      what: `${offer.name}${item ? ` ${item.name}` : ''} from ${npcName}`,
      ...movement(table, purseId, priceCopper, 'out'),
      ...(at !== undefined && { at }),
    }
  },
  link: () => '/features/reports',
})
