import { canonicalJson } from '#model/base/canonical-json.ts'
import { derivedId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import type { ApplyOptions } from '#model/commands/apply-options.ts'
import { askedFor } from '#model/commands/terms.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { applyCommands } from '#model/engine/apply-commands.ts'
import { type Command, commandDefinition, commandSchema } from '#model/engine/vocabulary.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { combatStatus } from '#model/rules/maps/map-combat.ts'
import { randomId } from '#contract/cryptography.ts'
import { rollD100 } from '#platform/random.ts'
import { readEncounterList } from '../db/encounter-records.ts'
import { addPlayerLinkRecord, readPlayerLinkRecords } from '../db/player-link-records.ts'
import { defaultSeat, isPlayerCopy, localActor } from '../device/seat.ts'
import { applyEdit, type CampaignEdit } from '../rules/apply-edit.ts'
import { giveAway } from '../rules/give-away.ts'
import { changeOnce } from './change-once.ts'
import { readSoughtSessions, seeksSessions } from './read-sought-sessions.ts'

type WithoutId<C> = C extends { id: string } ? Omit<C, 'id'> & { id?: string } : never

/** A command as a screen builds it; one without an id is new every time it is sent. */
export type DeviceCommand = WithoutId<Command>

interface CommandHooks {
  /** Throws when the action may no longer write; asked again after every wait. */
  check?: () => void
  /** The device itself does it for its campaign, whoever sits here. */
  byDevice?: boolean
  /** True: nothing is left to do, though the id counts as used. */
  skip?: (table: CampaignTable) => boolean
  /** Adds to what the command made of the campaign. */
  amend?: CampaignEdit
  /** Hears what most likely comes of it, before the disk has it. */
  ahead?: (after: CampaignTable, before: CampaignTable) => void
}

/** Applies a command to the open campaign, once for each id, and gives the campaign as it then is. */
export async function runDeviceCommand(input: DeviceCommand, hooks: CommandHooks = {}): Promise<CampaignTable> {
  const { check, skip, amend, ahead, byDevice = false } = hooks
  const command = withId(input)
  const as = input.id === undefined ? undefined : { id: input.id, text: canonicalJson(askedFor(command)) }
  let foreseen: { from: CampaignTable; after: CampaignTable } | undefined
  const foresee = (from: CampaignTable, actor: Actor) => {
    if (byDevice || actor.role !== 'dm' || seeksSessions(from, command)) return
    try {
      foreseen = { from, after: applyCommand(from, actor, command, byDm) }
    } catch {
      // Told below, where it is still refused.
      return
    }
    ahead?.(foreseen.after, from)
  }
  return changeOnce({ as, check, foresee }, async (table, sitting, transaction) => {
    const actor = byDevice ? localActor(defaultSeat) : sitting
    if (skip?.(table)) return table
    const apply = async () => {
      const isDm = actor.role === 'dm'
      const options = { ...(isDm ? byDm : rolledHere), ...(await readEndedFight(table, transaction)) }
      if (!isDm && isPlayerCopy()) return applyOnPlayerDevice(table, { actor, command, options, transaction })
      return applyCommand(await readSoughtSessions(table, command, transaction), actor, command, options)
    }
    const after = foreseen?.from === table ? foreseen.after : await apply()
    return amend ? applyEdit(after, actor, amend, command.id).table : after
  })
}

/**
 * Without a room, nobody tells players whose turn it is: the DM moves for them in a fight. Once it is over, they move their
 * tokens on that map again.
 */
async function readEndedFight(
  { journal }: CampaignTable,
  transaction: IDBTransaction,
): Promise<Pick<ApplyOptions, 'mapCombat'>> {
  const { encounterId } = readWorld(journal.world).combat ?? {}
  if (encounterId === undefined) return {}
  const fight = findById(await readEncounterList(transaction.objectStore('meta')), encounterId)
  const status = fight && combatStatus(fight.status)
  return status === 'concluded' ? { mapCombat: { encounterId, status } } : {}
}

/** Applies several commands together, all or none, once for the batch's id. */
export async function runDeviceBatch(
  batchId: string | undefined,
  inputs: readonly DeviceCommand[],
  { check }: Pick<CommandHooks, 'check'> = {},
): Promise<CampaignTable> {
  must(
    inputs.length > 0 && inputs.every((input) => commandDefinition(input)?.batchable),
    'Not a finance command batch.',
  )
  const commands = withBatchIds(batchId, inputs)
  const as =
    batchId === undefined
      ? undefined
      : { id: batchId, text: canonicalJson(commands.map((command) => canonicalJson(askedFor(command)))) }
  return changeOnce({ as, check }, (table, actor) => applyCommands(table, actor, commands, () => rolledHere))
}

/** The commands of a batch. One that is sent again holds the same commands only if their ids are the same. */
export function withBatchIds(batchId: string | undefined, inputs: readonly DeviceCommand[]): Command[] {
  const idAt = (index: number) => (batchId === undefined ? undefined : derivedId(batchId, `-${index + 1}`))
  return inputs.map((input, index) => withId(input, idAt(index)))
}

/** The command as the rules read it; one without an id gets its own. */
export function withId(input: DeviceCommand, otherwise: string = randomId()): Command {
  return parseOrRefuse(commandSchema, { ...input, id: input.id ?? otherwise })
}

const rolledHere: ApplyOptions = { source: 'local', random: rollD100 }
const byDm: ApplyOptions = { ...rolledHere, manualRolls: true }

interface PlayerAction {
  actor: Actor
  command: Command
  options: ApplyOptions
  transaction: IDBTransaction
}

/**
 * Applies a command on a player's own device, which holds a copy of the DM's campaign, and keeps a record of what the
 * DM's device has to do about it.
 */
async function applyOnPlayerDevice(
  before: CampaignTable,
  { actor, command, options, transaction }: PlayerAction,
): Promise<CampaignTable> {
  const refusal = commandDefinition(command)?.playerLinkRefusal
  if (refusal) refuse(refusal)
  if (command.kind === 'give') {
    const roster = await readPlayerLinkRecords(transaction, 'roster')
    const { table, result } = applyEdit(before, actor, giveAway(command, roster), command.id)
    await addPlayerLinkRecord(transaction, 'gifts', result)
    return table
  }
  const after = applyCommand(before, actor, command, options)
  if (command.kind === 'listing') {
    const { id, listingId, purseId, quantity } = command
    const sale = { id: derivedId(id, '-sale'), at: Date.now(), listingId, purseId, quantity }
    await addPlayerLinkRecord(transaction, 'sales', sale)
  }
  return after
}
