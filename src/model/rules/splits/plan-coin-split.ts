import { compareNames } from '../../base/compare-names.ts'
import { maxCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type RemainderRule, remainderRules } from '../../records/journal/coin-split.ts'
import { isCharacterVisible, isInParty, isNpcCharacter } from '../party/character-placement.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'
import { publicName } from '../party/public-name.ts'
import { leftAside } from '../party/sample-characters.ts'
import { placeRemainder, type RemainderPlace } from './place-remainder.ts'

export interface SplitInput {
  /** Null: the coins come from no purse, such as an encounter's. */
  sourceId: string | null
  copper: number
  recipientIds: readonly string[]
  rule: RemainderRule
  /** Who, or which fund, gets the leftover, where the rule leaves a choice. */
  purseId?: string
}

export interface SplitOptions {
  actor: 'dm' | 'player'
  /** The table is a player's copy, which may lack the fund or other characters. */
  projected?: boolean
  /** Whether the actor sees a purse; everybody in the table, unless it is told. */
  isShown?: (purseId: string) => boolean
}

/** What a split will do, down to the copper: forms show it and the command carries it out. */
export interface SplitPlan extends RemainderPlace {
  sourceId: string | null
  /** What the recipients read about where the money came from. */
  sourceName: string
  copper: number
  recipientIds: readonly string[]
  n: number
  share: number
  remainder: number
  rule: RemainderRule
  /** The leftover leaves the source. */
  remainderMoves: boolean
  /** The source is one of the recipients and keeps its own share. */
  keptShare: boolean
  /** What the source pays. */
  debit: number
  shares: { purseId: string; copper: number; index: number }[]
  npc: boolean
}

const mostRecipients = 20

export function planCoinSplit(table: CampaignTable, input: SplitInput, options: SplitOptions): SplitPlan {
  const { sourceId, copper, recipientIds, rule } = input
  must(
    Number.isSafeInteger(copper) && copper >= 1 && copper <= maxCopper,
    'Enter a whole amount of at least 1 cp to split.',
  )
  must(recipientIds.length > 0, 'Tick at least one character to split with.')
  must(recipientIds.length <= mostRecipients, 'A split can pay at most 20 characters.')
  must(new Set(recipientIds).size === recipientIds.length, 'Each recipient can be ticked once.')
  must(remainderRules.includes(rule), 'Choose where the leftover copper goes.')
  const source = sourceId === null ? undefined : (purseOf(table, sourceId) ?? refuse('Account no longer exists.'))
  const recipients = recipientIds.map((id) => {
    const purse = options.isShown?.(id) === false ? undefined : purseOf(table, id)
    const problem = splitRecipientProblem(table, purse, options.actor)
    return purse && !problem ? purse : refuse(problem ?? missingRecipient)
  })

  const keptShare = sourceId !== null && recipientIds.includes(sourceId)
  must(!keptShare || recipients.length > 1, 'Tick at least one other character to split with.')
  const n = recipients.length
  const share = Math.floor(copper / n)
  const remainder = copper - share * n
  must(
    share >= 1,
    `Too little to split: each share would be 0 cp. ${formatCopper(copper)} among ${n} needs at least ${n} cp.`,
  )
  const place = placeRemainder(table, { ...input, remainder, source }, options)
  const remainderMoves = remainder > 0 && place.remainderTo !== sourceId
  const shares = recipientIds.flatMap((purseId, index) =>
    purseId === sourceId ? [] : { purseId, copper: share, index },
  )
  const debit = source ? share * shares.length + (remainderMoves ? remainder : 0) : 0
  must(debit <= copper, unbalanced)
  return {
    sourceId,
    sourceName: source ? publicName(table, source) : '',
    copper,
    recipientIds,
    n,
    share,
    remainder,
    rule,
    ...place,
    remainderMoves,
    keptShare,
    debit,
    shares,
    npc: recipients.some((purse) => isNpcCharacter(table, purse)),
  }
}

export const unbalanced = 'The split does not add up. Nothing was changed.'
const missingRecipient = 'A recipient no longer exists. Review the split again.'
const hiddenRecipient = 'A recipient is not available. Review the split again.'

function purseOf(table: CampaignTable, purseId: string): Purse | undefined {
  return table.purses.find((purse) => purse.id === purseId)
}

/** Why a purse can't take part in a split, if so. */
export function splitRecipientProblem(
  table: CampaignTable,
  purse: Purse | undefined,
  actor: SplitOptions['actor'],
): string | undefined {
  // Players hear the same of somebody whom they don't know and of nobody.
  if (actor === 'player' && !(purse && isCharacterVisible(table, purse))) return hiddenRecipient
  if (!purse) return missingRecipient
  const name = actor === 'dm' ? purse.name : publicName(table, purse)
  if (purse.kind !== 'character') return `${name} is a party fund; party funds are not split recipients.`
  if (purse.nonParty || isExchangeTreasury(table, purse.id)) return `${name} is not a party character.`
  if (!isCharacterVisible(table, purse)) return hiddenRecipient
  if (!isInParty(table, purse)) return `${name} is not travelling with the party.`
  if (actor !== 'dm' && isNpcCharacter(table, purse)) return 'Only the DM can include NPCs in a split.'
  return undefined
}

/** Everybody whom a split can pay: the ticks of its form. */
export function eligibleSplitRecipients(table: CampaignTable, actor: SplitOptions['actor']): Purse[] {
  return table.purses
    .filter((purse) => splitRecipientProblem(table, purse, actor) === undefined)
    .toSorted((a, b) => compareNames(a.name, b.name))
}

/** Those who share as a rule: the whole party, without the DM's own characters, the dead and the sample's people. */
export function usualRecipients(table: CampaignTable, actor: SplitOptions['actor']): string[] {
  const aside = leftAside(table)
  return eligibleSplitRecipients(table, actor)
    .filter((purse) => !isNpcCharacter(table, purse) && !aside.includes(purse))
    .map(({ id }) => id)
}

export function defaultRemainderRule(table: CampaignTable): RemainderRule {
  return table.journal.coinSplit?.remainderRule ?? 'party-fund'
}
