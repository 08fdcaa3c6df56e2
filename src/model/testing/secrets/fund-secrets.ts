import type { Secret } from './secret.ts'

/** What the party's fund has and paid. By default it is the DM's to look after, and its properties are open to nobody. */
export const fundSecrets: Secret = ({ holdings, ledger, journal }, { text }) => {
  for (const holding of holdings) if (holding.purseId === 'fund') holding.name = text
  for (const site of journal.propertyOperations?.sites ?? []) site.access = 'owner'
  ledger.push({ id: 'bribe', purseId: 'fund', shopId: null, summary: text, copper: -5, at: 5 })
}
