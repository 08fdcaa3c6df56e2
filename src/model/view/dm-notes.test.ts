/*
 * Checks by random play that notes in the DM's fields neither show in what players see nor change
 * what players can do. Each round makes a random command and runs it on the table. When a player's
 * command goes through, it runs again on a copy with notes in it, and the two player views must be
 * equal. The result without notes carries on to the next round.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { deepFreeze } from '../base/frozen.ts'
import { Refusal } from '../base/refusal.ts'
import { z } from '../base/schema.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { dmFields } from '../records/who-reads.ts'
import { dm, player } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import type { CommandMaker } from '../testing/random/command-maker.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { randomCommands } from '../testing/random/random-commands.ts'
import { unchecked } from '../testing/unchecked.ts'
import { campaignSchemas } from './for-players.ts'
import { playerView } from './player-view.ts'

// With a fake clock both runs of a command happen at the same moment; the test itself moves the
// time on by a second each round.
beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }))
afterEach(() => void vi.useRealTimers())

/** Too long for an id. */
const note = 'Only the DM reads this. '.repeat(15)

/** Whatever a schema describes, with a note in each field for the DM alone that takes one. */
function noted(schema: z.ZodType, value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (schema instanceof z.ZodArray)
    return (value as unknown[]).map((entry) => noted(schema.element as z.ZodType, entry))
  if ('unwrap' in schema) return noted((schema as z.ZodOptional).unwrap() as z.ZodType, value)
  if (schema instanceof z.ZodUnion) {
    // The first option that accepts the value is followed. If none does, the value stays without
    // notes.
    const option = schema.options.find((one) => (one as z.ZodType).safeParse(value).success)
    return option ? noted(option as z.ZodType, value) : value
  }
  const fields = Object.entries(value as Record<string, unknown>)
  if (schema instanceof z.ZodRecord)
    return Object.fromEntries(fields.map(([name, field]) => [name, noted(schema.valueType as z.ZodType, field)]))
  if (!(schema instanceof z.ZodObject)) return value
  const shape = schema.shape as Record<string, z.ZodType>
  // The note is 24 characters repeated 15 times, 360 in all, so a DM's field that holds a number,
  // a list or at most 50 characters refuses it and is left alone.
  const notes = Object.entries(shape).filter(([, field]) => dmFields.has(field) && field.safeParse(note).success)
  // The notes are spread last: they replace what such a field held and fill it where it was
  // absent.
  return {
    ...Object.fromEntries(fields.map(([name, field]) => [name, shape[name] ? noted(shape[name], field) : field])),
    ...Object.fromEntries(notes.map(([name]) => [name, note])),
  }
}

function outcome(table: CampaignTable, actor: Actor, command: unknown): { after: CampaignTable; refusal?: string } {
  try {
    // The random source gives 50 each time, so two runs of one command can't differ by luck.
    return { after: applyCommand(table, actor, unchecked(command), { source: 'server', random: () => 50 }) }
  } catch (error) {
    // A refusal is an ordinary outcome that leaves the table as it was. Any other error has to
    // fail the test.
    if (!(error instanceof Refusal)) throw error
    return { after: table, refusal: error.message }
  }
}

test('whatever the DM notes down for themselves, players see and do the same', () => {
  const chance = new Chance(7919)
  const party = player('fund', 'ana', 'ben', 'cleo')
  const viewOf = (table: CampaignTable) => playerView(table, party, { directory: true })
  let table = randomCampaign()
  let applied = 0
  for (let round = 0; round < 2000; round += 1) {
    vi.advanceTimersByTime(1000)
    const maker: CommandMaker | undefined = randomCommands[round % randomCommands.length]
    const actor = maker?.isPlayersAlone || chance.below(2) ? party : dm
    // Players' commands are made from their own view, the DM's from the whole table.
    const seen = actor === dm ? table : viewOf(table)
    let command: object | undefined
    try {
      command = { ...maker?.(seen, chance), id: `r${round}` }
    } catch (error) {
      // A maker may refuse to make a command from what it sees; that round is skipped.
      if (!(error instanceof Refusal)) throw error
      continue
    }
    const { after, refusal } = outcome(table, actor, command)
    if (actor !== dm && refusal === undefined) {
      const withNotes = deepFreeze(noted(z.object(campaignSchemas).partial(), table)) as CampaignTable
      const other = outcome({ ...table, ...withNotes }, actor, command)
      expect(other.refusal, JSON.stringify(command)).toBeUndefined()
      expect(viewOf(other.after), JSON.stringify(command)).toEqual(viewOf(after))
      applied += 1
    }
    table = after
  }
  // Without this the test would also pass if nearly every command were refused and hardly anything
  // compared.
  expect(applied).toBeGreaterThan(50)
})
