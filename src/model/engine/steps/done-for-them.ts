import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper, signedMoney } from '../../base/money/money-text.ts'
import { piecesText } from '../../base/text.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { News } from '../../records/journal/news.ts'
import { isToldAfter } from '../../rules/answers/answer.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { toldName } from '../../rules/items/told-holding.ts'
import { settled } from '../../rules/ledger/daily-summary.ts'
import { characterPlacement, isInParty } from '../../rules/party/character-placement.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { currentGroupId, isPartySplit, purseGroupId } from '../../rules/party/party-groups.ts'
import { hiddenShopRedaction } from '../../view/history/hidden-shops.ts'
import { vocabulary } from '../vocabulary.ts'

/** What somebody is told, by the purse that it concerns. */
export type Told = readonly [
  purseId: string,
  text: string,
  line: string,
  about?: Pick<News, 'propertyId' | 'npcId' | 'goods' | 'place'> | undefined,
]

export const nameIn = ({ purses }: CampaignTable, purseId: string) => findById(purses, purseId)?.name ?? ''

/**
 * What the DM does for a character, or to it, is told by comparing, whichever command did it: they buy, barter or store
 * goods as a player would, write into its sheet what it has, or take it out of the party. What is answered, or given, tells
 * of itself.
 */
export function doneForThem(after: CampaignTable, { before, command }: CommandRun): Told[] {
  if (after.notes !== before.notes) return []
  const isForPlayers = vocabulary.get(command.kind)?.forPlayers
  const asPlayersRead = hiddenShopRedaction(after, new Set())
  const lines = listChange(before.ledger, after.ledger).added
  const acts = lines.flatMap((line): Change[] => {
    const { purseId, copper, transactionType: type } = line
    // Also what went for nothing is gone.
    const isPaid = type === 'sale' || (copper !== 0 && type !== 'transfer' && type !== 'adjustment')
    const isAct = type === 'purchase' || (isForPlayers && isPaid)
    return isAct ? [[purseId, `${asPlayersRead(line).summary.replace(settled, '')}: ${signedMoney(copper)}`]] : []
  })
  // Such a line says both what came and what it cost.
  const isSaid = (purseId: string) => acts.some(([id]) => id === purseId)
  const changes = [...changedCoins(before, after), ...changedGoods(before, after)].filter(([id]) => !isSaid(id))
  const bartered = lines.flatMap(({ purseId, transactionType, summary }): Change[] =>
    transactionType === 'transfer' && changes.some(([id]) => id === purseId) ? [[purseId, summary]] : [],
  )
  const told = (all: readonly Change[], textOf: (name: string) => string, about?: Told[3]) =>
    all.map(([purseId, line]): Told => [purseId, textOf(nameIn(after, purseId)), line, about])
  const all = [
    ...told(acts, (name) => `The DM acted for ${name}`),
    ...told([...bartered, ...changes], (name) => `The DM changed what ${name} has`, { goods: true }),
    ...told(changedPlaces(before, after), (name) => `The DM changed where ${name} is`, { place: true }),
  ]
  const heard = new Set(
    [...new Set(all.map(([purseId]) => purseId))].filter((purseId) => hasHeard(before, after, purseId)),
  )
  return all.filter(([purseId]) => !heard.has(purseId))
}

type Change = [purseId: string, line: string]

/** Who has heard of a command by other ways: as its news, unless that is only about experience, or as an answer. */
function hasHeard(before: CampaignTable, after: CampaignTable, purseId: string): boolean {
  const news = listChange(before.journal.news ?? [], after.journal.news ?? []).added
  if (news.some((entry) => entry.purseId === purseId && !entry.experience)) return true
  const known = new Map(toldAnswers(before, [purseId]).map(({ id, status }) => [id, status]))
  return toldAnswers(after, [purseId]).some(({ kind, id, status, purseId: asker, toldByOther }) => {
    const last = known.get(id)
    const isFresh = !toldByOther && (last === undefined || isToldAfter(last, status))
    return kind !== 'news' && asker === purseId && isFresh
  })
}

function changedCoins(before: CampaignTable, after: CampaignTable): Change[] {
  return listChange(before.purses, after.purses).added.flatMap(({ id, kind, coins }): Change[] => {
    const known = findById(before.purses, id)
    const copper = known && kind === 'character' ? coinsToCopper(coins) - coinsToCopper(known.coins) : 0
    return copper === 0 ? [] : [[id, `${copper > 0 ? 'Got' : 'Lost'} ${formatCopper(Math.abs(copper))}`]]
  })
}

/** Who left the party's company, their group of it or a ship, or is there now. */
function changedPlaces(before: CampaignTable, after: CampaignTable): Change[] {
  if (before.journal.world === after.journal.world && before.journal.fleet === after.journal.fleet) return []
  return after.purses.flatMap((purse): Change[] => {
    const known = findById(before.purses, purse.id)
    if (!known) return []
    const [was, now] = [isInParty(before, known), isInParty(after, purse)]
    const [oldShip, ship] = [characterPlacement(before, known).shipId, characterPlacement(after, purse).shipId]
    // Whoever is somewhere alone travels with none.
    const [oldGroup, group] = [before, after].map(
      (table) => purseGroupId(table, purse.id) && currentGroupId(table, purse.id),
    )
    return [
      was !== now && (now ? 'With the party again' : 'No longer with the party'),
      oldGroup && group && oldGroup !== group && groupLine(after, group),
      oldShip !== ship && (ship === undefined ? 'Ashore again' : `Aboard ${findById(after.holdings, ship)?.name}`),
    ].flatMap((line): Change[] => (line ? [[purse.id, line]] : []))
  })
}

const groupLine = (table: CampaignTable, groupId: string) =>
  isPartySplit(table) ? `In the group “${groupBadge(table, groupId).name}”` : 'The whole party is together again'

/**
 * What a character has more or less of, whichever lots it lies in, or what was put into a storage. What only has another
 * name now is still theirs.
 */
function changedGoods(before: CampaignTable, after: CampaignTable): Change[] {
  const { added, removed } = listChange(before.holdings, after.holdings)
  const moved = new Map<string, { purseId: string; name: string; quantity: number; stored: number }>()
  const count = (lot: Holding, quantity: number) => {
    const { id, purseId, custody } = lot
    if (findById(after.purses, purseId)?.kind !== 'character') return
    const known = findById(before.holdings, id)
    const name = toldName(known?.purseId === purseId ? known : lot)
    const key = JSON.stringify([purseId, name])
    const last = moved.get(key) ?? { purseId, name, quantity: 0, stored: 0 }
    moved.set(key, { ...last, quantity: last.quantity + quantity, stored: last.stored + (custody ? quantity : 0) })
  }
  for (const lot of removed) count(lot, -lot.quantity)
  for (const lot of added) count(lot, lot.quantity)
  return Array.from(moved.values()).flatMap(({ purseId, name, quantity, stored }): Change[] => {
    const pieces = piecesText(Math.abs(quantity || stored), name)
    if (quantity !== 0) return [[purseId, `${quantity > 0 ? 'Got' : 'Lost'} ${pieces}`]]
    return stored === 0 ? [] : [[purseId, `${stored > 0 ? 'Put into' : 'Taken out of'} storage: ${pieces}`]]
  })
}
