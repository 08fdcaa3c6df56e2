/*
 * Tests how the DM's fields are taken out of records, and watches the schemas for notes that
 * nobody has marked. The first test sends a small schema with lists, objects, records and a union
 * through `withoutFields`. The second walks the JSON Schema of all that players get and compares
 * the open fields that look like notes with a written list, so a new one fails the test until it
 * is marked or listed.
 */
import { expect, test } from 'vitest'
import { deepFreeze } from '../base/frozen.ts'
import { z } from '../base/schema.ts'
import { dmFields, dmOnly } from '../records/who-reads.ts'
import { withoutFields } from '../records/without-fields.ts'
import { campaignSchemas } from './for-players.ts'

const note = z.string().max(50).optional()
const part = z.object({ name: z.string(), note: dmOnly(note) })
/**
 * `secret` is marked before `refine` is called on it, so the mark also has to hold through that.
 */
const schema = z.object({
  note,
  secret: dmOnly(z.string().default('')).refine(() => true),
  parts: z.array(part).default([]),
  settings: z.object({ note: dmOnly(note) }).prefault({}),
  byName: z.record(z.string(), part.nullable()).optional(),
  either: z.discriminatedUnion('kind', [part.extend({ kind: z.literal('a') }), z.object({ kind: z.literal('b') })]),
})

test('what is the DM’s alone is taken out of a record, however deep it lies, and nothing else is touched', () => {
  const plain = deepFreeze({ name: 'Dock' })
  const noted = { name: 'Yard', note: 'Haunted' }
  const record = deepFreeze({
    note: 'For all',
    secret: 'x',
    parts: [plain, noted],
    settings: { note: 'Haunted' },
    byName: { plain, noted, none: null },
    either: { kind: 'a', ...noted },
  })
  const shown = withoutFields(dmFields, schema)?.(record)
  // `secret` has a default and comes back as that default, while the optional notes lose their key
  // altogether.
  expect(shown).toStrictEqual({
    note: 'For all',
    secret: '',
    parts: [plain, { name: 'Yard' }],
    settings: {},
    byName: { plain, noted: { name: 'Yard' }, none: null },
    either: { kind: 'a', name: 'Yard' },
  })
  expect(withoutFields(dmFields, schema)?.(shown)).toEqual(shown)
  const open = deepFreeze({ parts: [plain], either: { kind: 'b' } })
  // With nothing to take out, the very same object comes back and not a copy, which is why this is
  // `toBe`.
  expect(withoutFields(dmFields, schema)?.(open)).toBe(open)
  expect(withoutFields(dmFields, z.object({ name: z.string() }))).toBeUndefined()
})

/** The fields that players get, each with the name of what it is in. */
function* openFields(described: object, parent = ''): Generator<string> {
  for (const [key, value] of Object.entries(described) as [string, unknown][]) {
    if (typeof value !== 'object' || value === null) continue
    // Only the keys under `properties` are names of fields. Other levels, such as the items of a
    // list, keep the parent's name: a list `parts` of objects with a `name` gives `parts.name`.
    if (key !== 'properties') yield* openFields(value, parent)
    else
      for (const [name, field] of Object.entries(value as Record<string, { isDms?: true }>)) {
        // Nothing below a marked field is looked at either, since players get none of it.
        if (field.isDms) continue
        yield `${parent}.${name}`
        yield* openFields(field, name)
      }
  }
}

/** An event that is the DM's isn't shown at all, and the reason for an answer only where the DM ticks that. */
const readByPlayers = `after.notes attacks.notes attempts.dmReason before.notes equipment.notes events.dmOnly
exchanges.notes favorRequests.note history.note holding.notes holdings.notes items.notes jobs.checkNotes lastTalk.notes
listings.notes lists.note loans.note output.notes requests.note requests.reviewNote resets.note reveal.appendToNotes
sheet.notes shops.notes staff.notes stock.notes timeHistory.note trades.note voyages.routeNotes`

test('a note is `dmOnly`, or stands here as one that players may read', () => {
  const described = z.toJSONSchema(z.object(campaignSchemas), {
    metadata: dmFields,
    unrepresentable: 'any',
    io: 'input',
  })
  // `loans.note` matches by its dot, `jobs.checkNotes` by its capital N, and `attempts.dmReason`
  // by `dm` before a capital.
  const notes = [...openFields(described)].filter((name) => /\.dm[A-Z]|(?:\.n|N)otes?$/.test(name))
  // One pair of names can turn up in several places, so doubles are dropped. The written list has
  // to be in sorted order.
  expect([...new Set(notes)].toSorted()).toEqual(readByPlayers.split(/\s/))
})
