/*
 * Checks the way from typed particulars to the record and back: trimming, merging of repeated
 * features, dropping of empty images, and the refusals at each tested limit. Every case lays a few
 * typed fields over one blank draft, so only those fields differ. The last test holds the limits
 * checked here against the record's own schema.
 */
import { expect, test } from 'vitest'
import { parseOrRefuse } from '#model/base/refusal.ts'
import { propertyParticularsSchema } from '#model/records/property/property-particulars.ts'
import { draftFromParticulars, type ParticularsDraft, particularsFromDraft } from './particulars-draft.ts'

const blank = draftFromParticulars(undefined)
/**
 * Starts each feature with its index, since equal ones would be merged before they are counted:
 * `numbered(2, 3)` gives '0xx,1xx'.
 */
const numbered = (count: number, length = 1) =>
  Array.from({ length: count }, (_, index) => `${index}`.padEnd(length, 'x')).join(',')

test.each<[Partial<ParticularsDraft>, object]>([
  [{}, {}],
  [{ features: ' Stable, , Cellar,Stable' }, { features: ['Stable', 'Cellar'] }],
  [
    { rooms: '0', size: '  ' },
    { rooms: 0, size: undefined },
  ],
  [{ images: ['a', '', 'c'] }, { images: ['a', 'c'] }],
  [
    { features: numbered(12, 80), size: ' 2 acres ' },
    { features: numbered(12, 80).split(','), size: '2 acres' },
  ],
])('a draft of %j is kept', (typed, kept) => {
  const particulars = particularsFromDraft({ ...blank, ...typed })
  // `toEqual` treats a missing key like an undefined one, so `size: undefined` above matches a
  // record without a size.
  expect(particulars).toEqual({ type: 'other', features: [], images: [], ...kept })
  // Saving again without an edit must leave the record as it was.
  expect(particularsFromDraft(draftFromParticulars(particulars))).toEqual(particulars)
})

test.each<[Partial<ParticularsDraft>, string]>([
  [{ features: numbered(13) }, 'Use at most 12 features.'],
  [{ features: numbered(1, 81) }, 'at most 80 characters'],
  [{ rooms: '2.5' }, 'Rooms: a whole number from 0 to 10,000.'],
  [{ rooms: '10001' }, 'Rooms: a whole number from 0 to 10,000.'],
  [{ rooms: 'many' }, 'Rooms: a whole number from 0 to 10,000.'],
  [{ size: 'x'.repeat(101) }, 'Size or grounds: at most 100 characters.'],
])('a draft that breaks a limit names it: %#', (typed, message) => {
  const draft = { ...blank, ...typed }
  expect(() => particularsFromDraft(draft)).toThrow(message)
})

test('what fits the limits here fits the record', () => {
  const images = ['data:image/webp;base64,AAAA']
  const draft = { ...blank, rooms: '10000', features: numbered(12, 80), images, condition: 'ruin' } as const
  expect(() => parseOrRefuse(propertyParticularsSchema, particularsFromDraft(draft))).not.toThrow()
})
