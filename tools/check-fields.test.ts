/*
 * Tries the rule for readable fields on small schemas: `faults` gathers the silent fields of a
 * schema placed at `guilds`, then keeps the paths that the list doesn't settle.
 */
import { expect, test } from 'vitest'
import { z } from '#model/base/schema.ts'
import { dmOnly, told } from '#model/records/who-reads.ts'
import { laterField } from '#model/records/later-field.ts'
import { joinedFields, silentFields } from './check-fields.ts'

const text = z.string().optional()
const spot = z.object({ x: z.number(), y: z.number() })

const faults = (schema: z.ZodType, list: string) => joinedFields([...silentFields(schema, 'guilds')], list)

test('each field that joins a record says whether players may read it, however deep it lies', () => {
  const guild = z.strictObject({
    name: text,
    debt: text,
    motto: laterField(told(text)),
    plan: dmOnly(z.object({ target: text }).optional()),
    halls: told(z.array(z.object({ name: told(text), trap: text })).optional()),
  })
  // The list names `debt` for another place only, so it is still a fault. `plan` is the DM's and
  // nothing inside it is looked at, whereas `halls` being told says nothing for its `trap`.
  expect(faults(z.array(guild), 'guilds: name\nothers: debt')).toEqual(['guilds.debt', 'guilds.halls.trap'])
})

test('a record that stands elsewhere, too, has said it there, but not what joins it', () => {
  const list = 'guilds: seat\nguilds.seat: x y'
  const withSpots = (record: z.ZodObject) => z.object({ seat: record, hideout: told(record.extend({}).optional()) })
  // `extend({})` makes another record of the very same field schemas, so `x` and `y` listed at the
  // seat settle those of the hideout.
  expect(faults(withSpots(spot), list)).toEqual([])
  expect(faults(withSpots(spot.extend({ z: text })), list)).toEqual(['guilds.seat.z', 'guilds.hideout.z'])
})
