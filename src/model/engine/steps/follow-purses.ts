import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { cutText } from '../../base/text.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { Holding } from '../../records/items/holding.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { isLike } from '../../rules/items/like-lots.ts'

/** A character of the DM's is both a purse and a person of the world: both go by the purse's name and portrait. */
export function nameNpcsByTheirPurses(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const npcs = after.journal.world?.npcs
  if (!npcs?.length || (after.purses === before.purses && npcs === before.journal.world?.npcs)) return after
  const purses = new Map(after.purses.map((purse) => [purse.id, purse]))
  const isStale = (npc: (typeof npcs)[number]) => {
    const purse = purses.get(npc.id)
    return purse !== undefined && (purse.name !== npc.name || purse.portrait !== npc.portrait)
  }
  if (!npcs.some(isStale)) return after
  const draft = createDraft(after) as TableDraft
  for (const [place, npc] of npcs.entries()) {
    const [purse, changed] = [purses.get(npc.id), draft.journal.world?.npcs[place]]
    if (!purse || !changed || !isStale(npc)) continue
    changed.name = purse.name
    if (purse.portrait === undefined) delete changed.portrait
    else changed.portrait = purse.portrait
  }
  return finishDraft(draft) as CampaignTable
}

/** Tokens go by their character's name, too, unless the DM gave them another one. */
export function nameTokensByTheirPurses(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const maps = after.journal.world?.maps
  if (!maps?.length || after.purses === before.purses) return after
  const renamed = renamedIn(before.purses, after.purses)
  const nameOf = ({ kind, entityId = '', label }: MapToken) => {
    const change = kind === 'character' ? renamed.get(entityId) : undefined
    return change?.was === label ? cutText(change.name.trim(), 160) : undefined
  }
  if (renamed.size === 0 || !maps.some(({ tokens }) => tokens?.some(nameOf))) return after
  const draft = createDraft(after) as TableDraft
  for (const [place, { tokens = [] }] of maps.entries())
    for (const [index, token] of tokens.entries()) {
      const label = nameOf(token)
      const changed = label && draft.journal.world?.maps[place]?.tokens?.[index]
      if (changed) changed.label = label
    }
  return finishDraft(draft) as CampaignTable
}

/** What a property brings in and costs is called after it, such as "The Two Herons: rent", also once its owner renames it. */
export function nameSchedulesByTheirProperties(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const rules = after.journal.finance?.rules
  if (!rules?.length || after.holdings === before.holdings) return after
  const renamed = renamedIn(before.holdings, after.holdings)
  const nameOf = ({ holdingId, name }: FinanceRule) => {
    const change = renamed.get(holdingId)
    if (!change || !name.startsWith(`${change.was}: `)) return undefined
    const ending = name.slice(change.was.length)
    return cutText(change.name, 100 - ending.length) + ending
  }
  if (renamed.size === 0 || !rules.some(nameOf)) return after
  const draft = createDraft(after) as TableDraft
  for (const rule of draft.journal.finance?.rules ?? []) rule.name = nameOf(rule) ?? rule.name
  return finishDraft(draft) as CampaignTable
}

/**
 * A schedule lives on things, not on their lot: where its owner no longer has that, it goes on with others like it, or waits
 * for whoever has them now to give them back.
 */
export function keepSchedulesWithTheirGoods(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const rules = after.journal.finance?.rules
  if (!rules?.length || after.holdings === before.holdings) return after
  const heirOf = ({ holdingId, purseId }: FinanceRule) => {
    const lot = findById(after.holdings, holdingId)
    const known = lot ?? findById(before.holdings, holdingId)
    if (!known || lot?.purseId === purseId) return undefined
    const isSame = (each: Holding) => isLike({ ...known, purseId: each.purseId, equipped: each.equipped }, each)
    const own = after.holdings.find((each) => each.purseId === purseId && isSame(each))
    return own ?? (lot ? undefined : listChange(before.holdings, after.holdings).added.find(isSame))
  }
  const heirs = rules.map((rule) => heirOf(rule)?.id)
  if (!heirs.some(Boolean)) return after
  const draft = createDraft(after) as TableDraft
  for (const [place, rule] of draft.journal.finance?.rules.entries() ?? [])
    rule.holdingId = heirs[place] ?? rule.holdingId
  return finishDraft(draft) as CampaignTable
}

/** A shop that was drawn has its town's name for an address, also once the town has another name or the shop moves on. */
export function addressShopsByTheirPlaces(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const [earlier, market] = [before.journal.market, after.journal.market]
  if (!earlier || !market) return after
  // Each purchase may change what a merchant has left.
  const shops = market.locations === earlier.locations ? listChange(before.shops, after.shops).added : after.shops
  const addresses = new Map<string, string>()
  for (const { id, place, locationId } of shops) {
    const was = findById(before.shops, id)
    if (!place || was?.place !== place) continue
    const town = locationChain(earlier, was.locationId).find(({ name }) => name === place)
    const chain = locationChain(market, locationId)
    const name = town && (findById(chain, town.id) ?? chain.at(-1))?.name
    if (name !== undefined && name !== place) addresses.set(id, name)
  }
  if (addresses.size === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const shop of draft.shops) shop.place = addresses.get(shop.id) ?? shop.place
  return finishDraft(draft) as CampaignTable
}

type Named = Readonly<Record<'id' | 'name', string>>

function renamedIn(before: readonly Named[], after: readonly Named[]) {
  return new Map(
    listChange(before, after).added.flatMap(({ id, name }) => {
      const was = findById(before, id)?.name
      return was === undefined || was === name ? [] : [[id, { was, name }] as const]
    }),
  )
}
