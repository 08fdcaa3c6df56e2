/*
 * Carries an approved season into the draft: exchanges and realm conditions are replaced, the
 * epoch goes up by one, and a record joins the past seasons. The exchanges come from the approval
 * or, if it has none, from the quote, and must still name the same places and goods. The epoch is
 * raised before old rolls are dropped, because the new number decides which of them stay. The
 * record's baseline is taken from `before`, since the draft has lost the old values by then.
 */
import { sameCanonical } from '../../../base/canonical-json.ts'
import { must, refuse } from '../../../base/refusal.ts'
import type { RealmConditions } from '../../../records/realm.ts'
import { readNextSeason } from '../../../records/trade/next-season.ts'
import type { PastSeason } from '../../../records/trade/past-season.ts'
import type { TradeExchange } from '../../../records/trade/trade-exchange.ts'
import type { SeasonQuote } from '../../../records/trade/trade-season.ts'
import { normalizeRealm } from '../../../rules/prices/realm-conditions.ts'
import { seasonBaseline } from '../../../rules/trade/season/season-baseline.ts'
import { writePastSeason } from '../../../rules/trade/season/write-past-season.ts'
import type { CommandContext } from '../../command-context.ts'

interface Approval extends Pick<PastSeason, 'day' | 'source' | 'reason'> {
  /** What the DM wants instead of the proposal. */
  exchanges?: TradeExchange[] | undefined
  realm?: RealmConditions | undefined
}

export const changedSince = 'The economy changed after this seasonal preview. Prepare it again before approval.'

/** Lets a season come as it was proposed, or as the DM changed it; `before` is the campaign that it ends. */
export function applyTradeSeason(
  context: CommandContext,
  quote: SeasonQuote,
  approval: Approval,
  before = context.before,
): void {
  const { draft, now: at } = context
  const { day, source, reason, exchanges = quote.exchanges } = approval
  const economy = draft.journal.tradeEconomy ?? refuse(changedSince)
  must(
    sameCanonical(exchanges.map(identityOf), quote.exchanges.map(identityOf)),
    'A seasonal override may edit quotes and availability; edit exchange identities separately.',
  )
  const realm = normalizeRealm(approval.realm ?? quote.realm)
  economy.exchanges = exchanges
  economy.epoch += 1
  draft.realm = realm
  // That it came early, or was put off, says nothing of the next one.
  delete draft.journal.downtimePrompt?.advanceSeason

  // Going from epoch 4 to 5 drops the rolls of 5 and earlier and keeps those of 6 and later. The
  // proposal goes either way, as neither branch copies `pending`.
  const draws = readNextSeason(before.journal.nextSeason).draws.filter(({ epoch }) => epoch > economy.epoch)
  if (draws.length > 0) draft.journal.nextSeason = { draws }
  else delete draft.journal.nextSeason
  const baseline = seasonBaseline(before)
  const record = { id: quote.id, at, day, source, reason, baseline, quote, appliedExchanges: exchanges, realm }
  draft.journal.pastSeasons = [...(before.journal.pastSeasons ?? []), writePastSeason(record)]
}

/**
 * Offers count by commodity and in order, so a good that is added, dropped or moved within the
 * list is refused, while new prices, stock or a changed `open` pass.
 */
function identityOf({ id, purseId, locationId, offers }: TradeExchange) {
  return [id, purseId, locationId, offers.map(({ commodityId }) => commodityId)]
}
