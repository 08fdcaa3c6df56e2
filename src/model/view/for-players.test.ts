import { expect, test } from 'vitest'
import { deepFreeze } from '../base/frozen.ts'
import { z } from '../base/schema.ts'
import { dmFields, dmOnly, withoutDmFields } from '../records/dm-only.ts'
import { campaignSchemas } from './for-players.ts'

const note = z.string().max(50).optional()
const part = z.object({ name: z.string(), note: dmOnly(note) })
const schema = z.object({
  note,
  secret: dmOnly(z.string().default('')).refine(() => true),
  parts: z.array(part).default([]),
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
    byName: { plain, noted, none: null },
    either: { kind: 'a', ...noted },
  })
  const shown = withoutDmFields(schema)?.(record)
  expect(shown).toStrictEqual({
    note: 'For all',
    secret: '',
    parts: [plain, { name: 'Yard' }],
    byName: { plain, noted: { name: 'Yard' }, none: null },
    either: { kind: 'a', name: 'Yard' },
  })
  expect(withoutDmFields(schema)?.(shown)).toEqual(shown)
  const open = deepFreeze({ parts: [plain], either: { kind: 'b' } })
  expect(withoutDmFields(schema)?.(open)).toBe(open)
  expect(withoutDmFields(z.object({ name: z.string() }))).toBeUndefined()
})

test('a field that is called the DM’s says that it is', () => {
  const described = z.toJSONSchema(z.object(campaignSchemas), {
    metadata: dmFields,
    unrepresentable: 'any',
    io: 'input',
  })
  const bare = new Set<string>()
  JSON.stringify(described, (name, value: { isDms?: true }) => {
    if (/^dm[A-Z]/.test(name) && !value.isDms) bare.add(name)
    return value
  })
  // An event that is the DM's isn't shown at all, and a reason only where the DM ticks that.
  expect([...bare]).toEqual(['dmReason', 'dmOnly'])
})
