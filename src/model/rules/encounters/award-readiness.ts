import { coinsToCopper } from '../../base/money/coins.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { EncounterLoot } from '../../records/encounters/encounter-loot.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import type { EncounterStatus } from '../../records/encounters/kept-encounter.ts'

interface SharedTurn {
  live: boolean
  /** The DM may act now. */
  mine: boolean
  /** How many commands wait for the end of a turn. */
  pending: number
}

interface ReadinessInput {
  status: EncounterStatus
  body: Pick<Encounter, 'tables' | 'loot' | 'coins' | 'coinPurseId' | 'coinSplit' | 'poolFundId'>
  /** Who can receive something. */
  recipients: readonly Pick<Purse, 'id' | 'kind'>[]
  /** Something isn't saved. */
  dirty: boolean
  /** A request is under way. */
  busy: boolean
  /** The campaign is closed. */
  closed: boolean
  /** It is an account's own draft, of no campaign. */
  personal: boolean
  /** It was left on the device, whose campaign is shared by now. */
  leftOnDevice?: boolean
  /** The shared room that it belongs to, while this device is joined. */
  shared?: SharedTurn
}

/** A sentence about what is missing, and where to mend it. */
export interface MissingForTransfer {
  text: string
  about?: 'coins' | 'pool' | EncounterLoot
}

/** Why an encounter of this device gives nothing to a campaign that is shared. */
export const awardsInRoomOnly = (what: 'loot' | 'XP') =>
  `Import this encounter into the saved DM campaign to award multiplayer ${what}, or leave the room to award it in this device’s campaign.`

/** A fight may leave nothing behind, and is to be finished all the same. */
export const hasLoot = ({ coins, loot }: Pick<Encounter, 'coins' | 'loot'>) =>
  coinsToCopper(coins) > 0 || loot.length > 0

export const saveFirst = 'Save the encounter changes first.'

/** What keeps an encounter from being concluded, and its loot from being handed out; nothing when it can be. */
export function lootAwardReadiness(input: ReadinessInput): { conclude: string[]; transfer: MissingForTransfer[] } {
  const { body, status, dirty, busy, closed, personal, leftOnDevice = false } = input
  const common = listed(
    closed && 'Reopen this campaign before changing its encounters.',
    busy && 'Wait for the current request to finish.',
    dirty && saveFirst,
  )
  const undecided = body.tables.filter(({ selected }) => selected === null)
  const standing = listed(
    leftOnDevice && awardsInRoomOnly('loot'),
    ...common,
    status !== 'review' && 'Conclude the encounter and review its loot first.',
    personal && 'Account-only drafts cannot award campaign loot. Import into a campaign to award it.',
  )
  return {
    conclude: [...common, ...undecided.map(({ name }) => `Choose or roll a result for ${name}.`)],
    transfer: [
      ...standing.map((text) => ({ text })),
      ...missingForCoins(input).map((text) => ({ text, about: 'coins' }) as const),
      ...missingForPool(input).map((text) => ({ text, about: 'pool' }) as const),
      ...missingForItems(input),
      ...(input.shared ? missingInRoom(input.shared) : []).map((text) => ({ text })),
    ],
  }
}

const listed = (...sentences: (string | false)[]) => sentences.filter((sentence) => sentence !== false)

function missingForCoins({ body: { coins, coinPurseId, coinSplit }, recipients }: ReadinessInput): string[] {
  const copper = coinsToCopper(coins)
  const isThere = (id: string) => recipients.some((purse) => purse.id === id)
  if (copper === 0) return []
  if (!coinSplit) return listed(!isThere(coinPurseId) && 'Choose an existing coin recipient.')
  const { remainderRule, remainderPurseId = '' } = coinSplit
  const purseIds = coinSplit.purseIds.filter(isThere)
  const forShares =
    purseIds.length === 0
      ? 'Tick at least one character to split the coins with.'
      : copper < purseIds.length && 'Too little to split: each share would be 0 cp. Add coins or tick fewer characters.'
  const isOpen = remainderRule === 'recipient' && !purseIds.includes(remainderPurseId)
  return listed(forShares, isOpen && 'Choose who gets the leftover copper from the ticked characters.')
}

function missingForPool({ body: { loot, poolFundId }, recipients }: ReadinessInput): string[] {
  const funds = recipients.filter(({ kind }) => kind === 'party')
  if (!loot.some(({ pool }) => pool)) return []
  if (funds.length === 0) return ['Add a party fund before sending items to the treasure pool.']
  const isLost = poolFundId && !funds.some(({ id }) => id === poolFundId)
  return isLost ? ['Choose an existing party fund for the treasure pool.'] : []
}

function missingForItems({ body: { loot }, recipients }: ReadinessInput): MissingForTransfer[] {
  return loot.flatMap((line, index) => {
    if (line.pool || recipients.some(({ id }) => id === line.purseId)) return []
    return { text: `Choose an existing recipient for item ${index + 1}: ${line.name}.`, about: line }
  })
}

/** Live, nobody has a turn to submit: whoever discarded what waits for the line would lose the evening. */
const stillOnTheWay = 'Some changes haven’t reached the room yet. The loot can be transferred once they have.'

/** What in a shared room has to be over first: a transfer would come between a player's staged actions. */
export function missingInRoom({ live, mine, pending }: SharedTurn): string[] {
  return listed(
    pending > 0 && (live ? stillOnTheWay : 'Submit or discard pending campaign turns before transferring loot.'),
    !live && !mine && 'Return the campaign turn to the DM before transferring loot.',
  )
}
