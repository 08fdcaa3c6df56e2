/*
 * Makes and lists the dice rolls of one encounter, and holds on to a roll whose answer never came.
 * A roll goes from `record` through `withNewest`, which supplies the revision, to `sendRoll`; its
 * answer is then published, the log is read anew, and a loot result is put into the encounter.
 * Nothing is stored here: state is read with `current` and written with `show` and `change`, which
 * the caller provides.
 */
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { largestManualTotal } from '#model/records/characters/character-roll.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import type { EncounterRoll } from '#model/records/encounters/kept-encounter.ts'
import { lootTableWeight } from '#model/rules/encounters/roll-loot-table.ts'
import type { EncounterRollRequest } from '#contract/encounters/encounter-requests.ts'
import { randomId } from '#contract/cryptography.ts'
import { publishRoll } from '#platform/roll-bus.ts'
import { isAnswered } from '#rooms/account-service/is-answered.ts'
import type { KeptEncounter } from './encounter-keeper.ts'
import type { encounterRequest } from './encounter-request.ts'

export interface KeptRolls {
  /** The newest first. */
  rolls: readonly EncounterRoll[]
  hasOlderRolls: boolean
  /** A roll without an answer: it may have been made, so it is sent again before any other. */
  pendingRoll?: SentRoll | undefined
}

type SentRoll = EncounterRollRequest & { id: string }
export type RollInput = Omit<EncounterRollRequest, 'requestKey'>

interface Keeper {
  id: string
  ask: typeof encounterRequest
  current: () => KeptEncounter
  show: (next: Partial<KeptRolls>) => void
  change: (next: (encounter: Encounter) => Encounter) => void
  withNewest: <Answer>(send: (revision: number) => Promise<Answer>) => Promise<Answer>
}

/** The rolls of an encounter, beside what `keepEncounter` keeps of it. */
export function keepRolls({ id, ask, current, show, change, withNewest }: Keeper) {
  // Without `before`, the page replaces the list; with it, older rolls are added at the end, which
  // keeps the newest first.
  async function read(before?: number): Promise<void> {
    const page = await ask('encounters/log', { id, ...(before !== undefined && { before }) })
    show({ rolls: before === undefined ? page.rolls : [...current().rolls, ...page.rolls], hasOlderRolls: page.more })
  }

  async function sendRoll(roll: SentRoll, revision: number): Promise<EncounterRoll> {
    // Noted before anything is sent, so that a failure on the way still leaves the roll for
    // `retry`.
    show({ pendingRoll: roll })
    try {
      const answer = await ask('encounters/roll', { ...roll, revision })
      show({ pendingRoll: undefined })
      return answer
    } catch (error) {
      // An answered refusal settles the roll. After any other failure it stays pending, with its
      // request key.
      if (isAnswered(error)) show({ pendingRoll: undefined })
      throw error
    }
  }

  async function record(sent: SentRoll): Promise<string> {
    const roll = await withNewest((revision) => sendRoll(sent, revision))
    const { requestKey, label, formula, source, total, dice, mode, modifier = 0, tableId, selected, resultName } = roll
    if (source !== 'manual' && dice)
      publishRoll({
        id: `encounter-${requestKey}`,
        formula,
        dice,
        mode: mode === 'advantage' || mode === 'disadvantage' ? mode : 'normal',
        modifier,
        total,
        source,
        label: resultName ? `${label}: ${resultName}` : label,
      })
    // The roll is made by now, so a log that cannot be read must not fail it: the answer itself
    // goes on top.
    await read().catch(() => show({ rolls: [roll, ...current().rolls] }))
    // Compared with undefined, because the first entry of a table has index 0.
    const isOfTable = tableId !== undefined && selected !== undefined
    if (isOfTable)
      change((encounter) => ({
        ...encounter,
        tables: encounter.tables.map((table) => (table.id === tableId ? { ...table, selected } : table)),
      }))
    const how = source === 'manual' ? 'manual result' : 'app-generated'
    return `${label}: ${resultName ?? total} (${how}).${isOfTable ? ' Save to keep the selected loot result.' : ''}`
  }

  return {
    read,
    record: (input: RollInput) => {
      if (input.manual) assertTotal(input, current())
      return record({ id, requestKey: randomId(), ...input })
    },
    // Sends the same roll under the same request key, or gives an empty text when none is pending.
    retry: async () => {
      const { pendingRoll } = current()
      return pendingRoll ? record(pendingRoll) : ''
    },
  }
}

/** Dice on the table are checked before anything is sent. */
function assertTotal({ tableId, total }: RollInput, { saved, changed }: KeptEncounter): void {
  // Tables that are still unsaved in the draft come before the saved ones.
  const tables = changed?.draft.tables ?? saved?.body.tables ?? []
  const table = tableId ? findById(tables, tableId) : undefined
  // A table of weight 6 takes totals from 1 to 6. For an unknown table the range is 1 to 0, which
  // no total meets.
  const [least, most] = tableId ? [1, table ? lootTableWeight(table) : 0] : [-largestManualTotal, largestManualTotal]
  const isWithin = typeof total === 'number' && Number.isInteger(total) && total >= least && total <= most
  must(isWithin, `Enter a whole-number physical total from ${least} to ${most}.`)
}
