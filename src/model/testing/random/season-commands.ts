/*
 * Makes commands that plan a season, or cancel or approve the pending one. With nothing pending,
 * the preview id is 'none' and the command is made all the same.
 */
import { tradeEconomyFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import type { CommandMaker } from './command-maker.ts'

/** Prices turn with the seasons, as they were proposed or as the DM wants them. */
export const randomSeasonCommands = [
  (table, chance) => ({
    kind: 'trade-season-plan',
    before: tradeEconomyFingerprint(table),
    season: chance.pick([undefined, chance.below(5)]),
  }),
  ({ journal }, chance) => {
    const pending = journal.nextSeason?.pending
    const previewId = pending?.id ?? 'none'
    if (!chance.below(4)) return { kind: 'trade-season-cancel', previewId }
    const exchanges = pending?.exchanges.map((exchange) => ({ ...exchange, open: chance.below(4) > 0 }))
    // An empty override approves the season as proposed; otherwise the exchanges go along, each
    // open on three draws of four.
    const override = chance.below(2) ? { exchanges, realm: pending?.realm } : {}
    return { kind: 'trade-season-approve', previewId, reason: 'The leaves fall', ...override }
  },
] as const satisfies readonly CommandMaker[]
