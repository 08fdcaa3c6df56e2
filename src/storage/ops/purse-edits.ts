import type { CommandContext } from '#model/commands/command-context.ts'
import { coinsSchema, coinsToCopper, emptyCoins } from '#model/base/money/coins.ts'
import { subtractCopper } from '#model/base/money/pay-coins.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { type Purse, removedPurse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { leftWith } from '#model/records/ledger/ledger-line.ts'
import { sheetWithoutPossessions } from '#model/rules/characters/character-sheet-view.ts'
import { removePropertyRecords } from '#model/rules/estates/property-transfer.ts'
import { partyScope } from '#model/rules/finance/health/party-worth.ts'
import { characterControl } from '#model/rules/characters/character-control.ts'
import { assertPurseRemovable } from '#model/rules/party/assert-purse-removable.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { defaultPartyFundId } from '#model/rules/party/party-funds.ts'
import { publicName } from '#model/rules/party/public-name.ts'
import { isLastOfSample, isSampleCharacter, leftoverSample } from '#model/rules/party/sample-characters.ts'
import { storePlacement } from '#model/rules/party/store-placement.ts'
import { writtenSheets } from '#model/rules/journal/what-goes.ts'
import { randomId } from '#contract/cryptography.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { dropCharacterFromWorld } from '../rules/drop-from-world.ts'
import { putRecord } from '../rules/put-record.ts'
import { sampleCoins, sampleHoldings } from '../rules/sample-campaign.ts'
import { removeHolding } from './holding-edits.ts'

const emptySheet = (name: string) => ({
  sheet: sheetWithoutPossessions({ ...blankCharacterSheet(), name }),
  sheetRevision: 0,
})

export function newPurseTemplate(kind: Purse['kind']): Purse {
  const purse = { id: randomId(), kind, coins: emptyCoins() }
  if (kind === 'party') return { ...purse, name: 'New party fund' }
  const name = 'New character'
  return { ...purse, name, control: 'player', ...emptySheet(name) }
}

/** Tells the purse's id. */
export function storeNewPurse(purse: Purse): CampaignEdit<string> {
  return (context) => {
    must(coinsSchema.safeParse(purse.coins).success, 'Coin balances must be nonnegative whole numbers.')
    const { before, draft } = context
    const stored = before.purses.find(({ id }) => id === purse.id)
    // Funds stand in the order of their ids, which are random: what the party finds goes on into the one that it did.
    const partyFundId = purse.kind === 'party' && defaultPartyFundId(before)
    if (partyFundId) draft.journal.coinSplit = { ...draft.journal.coinSplit, partyFundId }
    putRecord(context, 'purses', purse)
    const told = ({ name, kind }: Purse) => ({ name, kind })
    context.writeEvent({
      summary: `${stored ? 'Updated' : 'Created'} account: ${purse.name}`,
      purseId: purse.id,
      change: { entity: 'account', entityId: purse.id, before: stored ? told(stored) : null, after: told(purse) },
    })
    return purse.id
  }
}

export type PurseIdentity = Pick<Purse, 'name' | 'portrait' | 'control'>

/**
 * Changes who a purse is, and only what is named: a press that leaves the name field comes before the new name is shown.
 * Money, sheet and rights have their own ways to change.
 */
export function savePurse(id: string, changes: Partial<PurseIdentity>): CampaignEdit {
  return (context) => {
    const { before, draft } = context
    const purse = context.find('purses', id) ?? refuse('Character no longer exists.')
    const npcs = draft.journal.world?.npcs ?? []
    if (changes.control === 'npc' && purse.control !== 'npc') {
      // Players read the sheets of NPCs who travel along: what somebody wrote there for the DM alone stays closed.
      if (findById(writtenSheets(before), id))
        storePlacement(context, { ...characterPlacement(before, purse), sheetVisible: false })
      for (const npc of npcs) if (npc.controllerPurseId === id) npc.controllerPurseId = null
    }
    must(
      changes.control !== 'player' || npcs.every((npc) => npc.id !== id),
      `${purse.name} is one of the world’s people. To let a player speak for them, choose an NPC controller in People & NPCs. To let one play them, add a new character.`,
    )
    Object.assign(purse, changes)
    context.writeEvent({ summary: `Updated account: ${purse.name}`, purseId: id })
  }
}

/**
 * Takes a purse out with all that it holds; what it booked stays in the ledger, which also says what coins went along.
 * `seen` is the campaign as it was when the DM agreed to that: what somebody gave in the same second isn't lost with it.
 */
export function removePurse(purseId: string, seen?: CampaignTable): CampaignEdit {
  return (context) => {
    must(!seen || !hasReceived(context.before, seen, purseId), 'They have just received something. Look, then decide.')
    takeOut(context, purseId)
    if (isLastOfSample(context.before, purseId)) emptySampleFund(context)
  }
}

function hasReceived(now: CampaignTable, seen: CampaignTable, purseId: string): boolean {
  const copperOf = ({ purses }: CampaignTable) => coinsToCopper(findById(purses, purseId)?.coins ?? emptyCoins())
  const isNew = ({ id, quantity }: Holding) => {
    const known = findById(seen.holdings, id)
    return known?.purseId !== purseId || known.quantity < quantity
  }
  return copperOf(now) > copperOf(seen) || now.holdings.some((one) => one.purseId === purseId && isNew(one))
}

function takeOut(context: CommandContext, purseId: string): void {
  const { before, draft } = context
  assertPurseRemovable(before, purseId)
  const purse = findById(before.purses, purseId)
  const { name = removedPurse, coins = emptyCoins() } = purse ?? {}
  const held = before.holdings.filter((holding) => holding.purseId === purseId)
  for (const { id, kind } of held) if (kind === 'property') removePropertyRecords(draft, id)
  dropCharacterFromWorld(context, purseId)
  // One edit may remove several purses: what the draft has lost by now stays away.
  if (held.length > 0) draft.holdings = draft.holdings.filter((holding) => holding.purseId !== purseId)
  if (before.sheets.some((sheet) => sheet.purseId === purseId))
    draft.sheets = draft.sheets.filter((sheet) => sheet.purseId !== purseId)
  for (const entry of draft.journal.entries ?? [])
    if (purse && entry.purseId === purseId) entry.writer = publicName(before, purse)
  if (purse && characterControl(purse) === 'player') {
    // Out of a copy, they may have come back since the last time.
    const others = draft.journal.formerCharacters?.filter(({ id }) => id !== purseId) ?? []
    draft.journal.formerCharacters = [...others, { id: purseId, name: publicName(before, purse) }]
  }
  context.remove('purses', purseId)
  const copper = -coinsToCopper(coins)
  const line = { purseId, summary: `${leftWith}${name}`, copper, transactionType: 'adjustment' } as const
  if (copper !== 0) context.writeLedgerLine(line, `-left-${purseId}`)
  // What was tried out with the sample's people is no income or expense of the party's.
  const leftParty = purse && partyScope(before).has(purseId) && !isSampleCharacter(purse)
  context.writeEvent({
    summary: `Removed from the campaign, with all holdings: ${name}`,
    purseId,
    ...(leftParty && { leftParty }),
  })
}

/** Of the sample's people, some leave; whoever stays is a character like all others from then on. */
export function settleSample(leavingIds: readonly string[]): CampaignEdit {
  return (context) => {
    for (const { id, name } of leftoverSample(context.before)) {
      if (leavingIds.includes(id)) takeOut(context, id)
      else Object.assign(context.find('purses', id) ?? {}, emptySheet(name))
    }
    if (leavingIds.length > 0) emptySampleFund(context)
  }
}

/**
 * What the sample's fund holds goes with its people as long as nobody has spent it: the party's first hoard would be split
 * with coins that nobody found. What came in since stays.
 */
function emptySampleFund(context: CommandContext): void {
  const { purses, holdings, ledger } = context.before
  const worth = coinsToCopper(sampleCoins)
  const fund = purses.find(({ id, kind, coins }) => {
    // The ledger never had the sample's coins come in, and says so of all others. A DM who counted them anew means what is there.
    const booked = ledger
      .filter((line) => line.purseId === id && (line.transactionType !== 'adjustment' || line.award || line.split))
      .reduce((sum, { copper }) => sum + copper, 0)
    return kind === 'party' && booked >= 0 && coinsToCopper(coins) === worth + booked
  })
  const coins = fund && subtractCopper(fund.coins, worth)
  if (!coins) return
  for (const { id, purseId, name } of holdings)
    if (purseId === fund.id && sampleHoldings.some((sample) => sample === name)) removeHolding(id)(context)
  // A line for them here would count as the party's first expense.
  Object.assign(context.find('purses', fund.id) ?? {}, { coins })
}
