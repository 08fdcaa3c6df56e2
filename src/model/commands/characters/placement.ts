/*
 * Three DM commands change where a character is: one sets the place and visibility directly, one
 * sends the character away on downtime, and one ends that early. Each compares the placement the
 * DM saw with the current one through its terms, then reads the purse and placement from the table
 * before the command, checks that the change is allowed, stores a whole new placement and writes
 * an event. Downtime keeps the former place inside the placement itself, so that cancelling can
 * restore it from there.
 */
import { isAsSeen } from '../../base/as-seen.ts'
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { id, periodDays, trimmed } from '../../records/fields.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { type CharacterPosition, characterPositionSchema } from '../../records/party/character-position.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { awardSheet } from '../../rules/characters/character-sheet-view.ts'
import { campaignMinute, minutesOfDay } from '../../rules/finance/campaign-minute.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { groupToJoin, leaveShip } from '../../rules/fleet/board-ship.ts'
import { characterLocationId } from '../../rules/party/character-location.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { detachFromGroup } from '../../rules/party/group-members.ts'
import { isExchangeTreasury } from '../../rules/party/party-funds.ts'
import { placementAfterDowntime } from '../../rules/party/placement-after-downtime.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import type { Terms } from '../terms.ts'

/**
 * The last campaign minute at which a downtime may finish, itself included. It bounds the finish,
 * not the length, so a short downtime late in the campaign can still be refused.
 */
const latestMinute = 1_440_000_000_000

const onlyDm = 'Only the DM can move characters or manage downtime.'

/** Whose place changes, and the place as the DM saw it. */
const subject = { purseId: id, before: characterPositionSchema }

/** Where a character is, whether it travels with the party, and what players see of it. */
export const characterPosition = defineCommand({
  kind: 'character-position',
  onlyDm,
  schema: z.object({
    ...subject,
    inParty: z.boolean(),
    locationId: id.nullable(),
    visible: z.boolean(),
    sheetVisible: z.boolean(),
  }),
  describe: () => 'Move a character',
  terms: placementTerms,
  // Only a change of party membership or location counts as a move. Changing visibility alone
  // skips the pending-days check, the downtime check and leaving the ship, so a character who is
  // away can still be hidden.
  run(context, { purseId, inParty, locationId, visible, sheetVisible }) {
    const { purse, placement } = placementForEdit(context, purseId)
    const moves = inParty !== placement.inParty || locationId !== placement.locationId
    if (moves) assertMayMove(context, locationId)
    must(!moves || !placement.downtime, "Cancel this character's downtime before moving them.")
    // The fleet rules get both the table as it was and the draft being changed.
    const work = { table: context.before, draft: context.draft }
    if (moves) leaveShip(work, purseId)
    // Whoever comes back to the party where one of its groups stands goes on with that one.
    const place = inParty && !placement.inParty ? characterLocationId(context.before, purse) : null
    // Without a return to the party, or with no known place, the character keeps its present
    // group. Otherwise the group depends on who stands at the place where the character was before
    // this command.
    const groupId = place === null ? placement.groupId : groupToJoin(work, purseId, place)
    // The old placement comes first so that fields this command doesn't know, such as a running
    // downtime, survive. An undefined group adds nothing, which leaves the group from the old
    // placement as it is.
    storePlacement(context, {
      ...placement,
      ...(groupId !== undefined && { groupId }),
      inParty,
      locationId,
      visible,
      sheetVisible,
    })
    // A companion who already has a sheet keeps it; rejoining must not overwrite it or raise its
    // revision.
    if (purse.control === 'npc' && inParty && !purse.sheet) openSheet(context, purse)
    writePlacementEvent(context, purse, 'placement and visibility updated')
  },
})

/** Sends a character away for some of the campaign's time; it comes back by itself. */
export const characterDowntimeStart = defineCommand({
  kind: 'character-downtime-start',
  onlyDm,
  schema: z.object({
    ...subject,
    name: trimmed(1, 200),
    days: periodDays,
    /** For a time that isn't whole days; it holds over `days`. */
    durationMinutes: z.int().min(15).max(5_256_000).optional(),
    locationId: id.nullable(),
  }),
  describe: () => 'Start a character’s downtime',
  terms: placementTerms,
  // The checks come before the first write, and the stored placement holds both the new place and
  // what is needed to undo it. The command's own id becomes the id of the downtime.
  run(context, { id: commandId, purseId, name, days, durationMinutes, locationId }) {
    const { purse, placement } = placementForEdit(context, purseId)
    assertMayMove(context, locationId)
    assertAshore(placement)
    must(!placement.downtime, 'This character already has an active downtime action.')
    const startedMinute = campaignMinute(parseFinance(context.before.journal.finance))
    // An exact length takes precedence over days. With a start at 0, two days and 2160 minutes
    // given, the finish is 2160, not 2880.
    const finishMinute = startedMinute + (durationMinutes ?? days * minutesOfDay)
    must(finishMinute <= latestMinute, 'Downtime exceeds the supported campaign clock.')
    // The group is taken out of the placement because a character who is away belongs to none. It
    // is remembered as returnGroupId, but only for someone who was with the party; for others the
    // key is left out rather than set to undefined.
    const { groupId, ...place } = placement
    storePlacement(context, {
      ...place,
      inParty: false,
      locationId,
      downtime: {
        id: commandId,
        name,
        startedMinute,
        finishMinute,
        returnInParty: place.inParty,
        returnLocationId: place.locationId,
        ...(place.inParty && groupId !== undefined && { returnGroupId: groupId }),
      },
    })
    writePlacementEvent(context, purse, 'started downtime')
  },
})

export const characterDowntimeCancel = defineCommand({
  kind: 'character-downtime-cancel',
  onlyDm,
  schema: z.object(subject),
  describe: () => 'End a character’s downtime',
  terms: placementTerms,
  // The return place comes from the stored downtime, not from the request, so the client sends
  // nothing but the character and the placement it saw.
  run(context, { purseId }) {
    const { purse, placement } = placementForEdit(context, purseId)
    // A null location passes the location check, so this only makes sure that no campaign days are
    // pending.
    assertMayMove(context, null)
    assertAshore(placement)
    must(placement.downtime, 'This character has no active downtime action.')
    // The current table is passed along because the remembered group may have merged in the
    // meantime: someone who left the scouts comes back to the riders if the scouts joined them.
    storePlacement(context, placementAfterDowntime(context.before, placement))
    writePlacementEvent(context, purse, 'cancelled downtime; previous placement restored')
  },
})

/** Whose place changes is decided on where they are. */
function placementTerms(
  table: CampaignTable,
  { purseId, before }: { purseId: string; before: CharacterPosition },
): Terms {
  // Terms need a purse to compare placements, so an unknown id is already refused here, with the
  // same sentence as in placementForEdit.
  const purse = findById(table.purses, purseId) ?? refuse('Choose an existing character or NPC.')
  const placement = characterPlacement(table, purse)
  // A client that sends everything but the group doesn't know of groups, and reloading wouldn't help it.
  const sentence = isAsSeen(detachFromGroup(placement), before)
    ? `The party is split into groups. Update Coinreckoner to act for ${purse.name}.`
    : "This character's placement changed. Reload before saving."
  // The sentence is the key and the pair holds the current and the seen placement; if they differ,
  // the command is refused with that sentence.
  return { [sentence]: [placement, before] }
}

/**
 * Shared entry of all three commands. It accepts only purses of kind character and turns down the
 * exchange treasury even if it has that kind. Both results describe the state before the command,
 * so they don't show later changes in the draft.
 */
function placementForEdit({ before }: CommandContext, purseId: string) {
  const purse = findById(before.purses, purseId)
  if (purse?.kind !== 'character' || isExchangeTreasury(before, purseId)) refuse('Choose an existing character or NPC.')
  return { purse, placement: characterPlacement(before, purse) }
}

/**
 * Null means no particular location and is always accepted; an id must be among the market's
 * locations. Pending days are checked first, so their sentence wins when both checks would fail.
 */
function assertMayMove({ before }: CommandContext, locationId: string | null): void {
  must(!hasPendingDowntime(before), 'Approve or cancel pending campaign downtime before changing character placement.')
  must(
    locationId === null || readMarket(before.journal.market).locations.some((location) => location.id === locationId),
    'Choose an existing location.',
  )
}

/**
 * A placement without a shipId counts as ashore, whatever its location.
 */
function assertAshore({ shipId }: CharacterPosition): void {
  must(shipId === undefined, 'Disembark before starting character downtime.')
}

/** Companions are awarded and levelled like everybody in the party, so they need a sheet. */
function openSheet(context: CommandContext, stored: Purse): void {
  // The journal entry is looked up by the purse's own id. A character without one gets an empty
  // description.
  const npc = findById(readWorld(context.before.journal.world).npcs, stored.id)
  const sheet = { ...awardSheet(context.before, stored), description: npc?.description ?? '' }
  // The stored purse is the state before the command, so the sheet is written to the record found
  // through the context. The revision goes up by one, from 0 if there was none, so a first sheet
  // has revision 1.
  const purse = context.find('purses', stored.id)
  if (purse) Object.assign(purse, { sheet, sheetRevision: (stored.sheetRevision ?? 0) + 1 } satisfies Partial<Purse>)
}

/**
 * The event id is derived from the command's id, so it needs no random value. The event is for the
 * DM alone even when the character is visible to players.
 */
function writePlacementEvent(context: CommandContext, { id: purseId, name }: Purse, what: string): void {
  context.writeEvent({
    id: derivedId(context.run.command.id, '-placement'),
    purseId,
    dmOnly: true,
    summary: `${name}: ${what}.`,
  })
}
