/*
 * Chooses the purse that gets the copper which can't be shared evenly, and records why.
 * placeRemainder goes by the rule and leaves the party fund, with its fallbacks, to placeInFund.
 * Nothing is paid or stored here: the rotation in the result is for the caller to save, and the
 * next turn is worked out from the saved one.
 */
import { must, refuse } from '../../base/refusal.ts'
import { byCodeUnit } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { defaultPartyFundId, partyFunds } from '../party/party-funds.ts'
import type { SplitInput, SplitOptions } from './plan-coin-split.ts'

/** Who ends up with the leftover, and which rule decided it. */
export interface RemainderPlace {
  /**
   * Null when there is no leftover.
   */
  remainderTo: string | null
  reason:
    | 'none'
    | 'source'
    | 'recipient'
    | 'rotate'
    | 'source-is-fund'
    | 'party-fund'
    | 'no-fund-source'
    | 'no-fund-recipient'
  /** Where the next rotation goes on from, when this leftover was placed by it. */
  rotation: string | null
}

interface Leftover extends SplitInput {
  remainder: number
  source: Purse | undefined
}

const place = (remainderTo: string, reason: RemainderPlace['reason'], rotation: string | null = null) => ({
  remainderTo,
  reason,
  rotation,
})

export function placeRemainder(table: CampaignTable, leftover: Leftover, options: SplitOptions): RemainderPlace {
  const { remainder, source, rule, recipientIds } = leftover
  // Comes before the rules, so an even split isn't refused for want of a recipient or source, and
  // doesn't use up a turn of the rotation.
  if (remainder === 0) return { remainderTo: null, reason: 'none', rotation: null }
  switch (rule) {
    case 'source':
      return source
        ? place(source.id, 'source')
        : refuse('Encounter coins have no source purse. Choose another leftover rule.')
    case 'recipient':
      return place(chosenRecipient(leftover), 'recipient')
    case 'rotate': {
      const next =
        nextRotationRecipient(table, recipientIds) ?? refuse('A recipient no longer exists. Review the split again.')
      // The turn may fall on the source itself. planCoinSplit then leaves the coins where they
      // are, but the rotation still names that purse.
      return place(next, 'rotate', next)
    }
    default:
      return placeInFund(table, leftover, options)
  }
}

function placeInFund(table: CampaignTable, leftover: Leftover, { actor, projected }: SplitOptions): RemainderPlace {
  const { source, purseId, recipientIds } = leftover
  // A fund that pays keeps its own leftover, even if another fund was chosen.
  if (source?.kind === 'party') return place(source.id, 'source-is-fund')
  const usual = defaultPartyFundId(table, projected)
  const funds = partyFunds(table)
  // A choice counts as a fund only if there is one. A player's copy may lack the fund's purse, so
  // there it is enough that the usual fund's id is known.
  if (purseId && (funds.length > 0 || (projected && usual))) {
    must(actor === 'dm' || purseId === usual, 'Only the DM can send the leftover to a different party fund.')
    // The usual fund passes by its id alone, since a player's copy may not list it.
    must(
      purseId === usual || funds.some((fund) => fund.id === purseId),
      'Choose an existing party fund for the leftover copper.',
    )
    return place(purseId, 'party-fund')
  }
  if (usual) return place(usual, 'party-fund')
  if (source) return place(source.id, 'no-fund-source')
  // Without any fund or source, a given purseId is read as one of the recipients. Otherwise the
  // first recipient gets the leftover; planCoinSplit has already refused an empty list.
  return place(purseId ? chosenRecipient(leftover) : (recipientIds[0] ?? ''), 'no-fund-recipient')
}

function chosenRecipient({ purseId, recipientIds }: Leftover): string {
  return purseId && recipientIds.includes(purseId)
    ? purseId
    : refuse('Choose who gets the leftover copper from the ticked characters.')
}

/**
 * Whose turn it is: the next of the ticked characters after the last one. Purses go round in the order of their ids,
 * because every screen sorts them in its own way, and the preview must choose like the command.
 */
export function nextRotationRecipient(table: CampaignTable, recipientIds: readonly string[]): string | undefined {
  const known = new Set(table.purses.map((purse) => purse.id))
  // Ids without a purse in this table sort last, so the first entry is a known purse if there is
  // one.
  const inTurn = recipientIds.toSorted((a, b) => Number(known.has(b)) - Number(known.has(a)) || byCodeUnit(a, b))
  const last = table.journal.coinSplit?.rotation?.lastPurseId
  // The last purse needn't be ticked now: after b, the turn among a and c goes to c. After c
  // nothing higher is left, so it starts again at a, as it does when the last purse is gone or
  // none was saved.
  const next =
    last !== undefined && known.has(last) ? inTurn.find((id) => known.has(id) && byCodeUnit(id, last) > 0) : undefined
  return next ?? inTurn[0]
}
