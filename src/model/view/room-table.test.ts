/*
 * Gives the records of a random campaign an extra field and checks that strict validation refuses
 * the result, while `validateRoomTable` still reads the same journal from it as from the untouched
 * campaign.
 */
import { expect, test } from 'vitest'
import { validateTable } from '../checks/validate-table.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { validateRoomTable } from './room-table.ts'

/** Every record in it, however deep, with a field that joined later. */
function ofLaterVersion(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(ofLaterVersion)
  if (typeof value !== 'object' || value === null) return value
  const fields = Object.entries(value).map(([name, field]) => [name, ofLaterVersion(field)])
  // An object without an `id` gains nothing itself, but records nested inside it still do.
  return { ...Object.fromEntries(fields), ...('id' in value && { joinedLater: { is: 'new' } }) }
}

test('a page that was open before its server was updated reads a campaign without the fields that it doesn’t know', () => {
  const table = randomCampaign()
  const later = ofLaterVersion(table)
  // Without this refusal the fallback in `validateRoomTable` wouldn't run, and the next line would
  // prove nothing about it.
  expect(validateTable(later)).toBeNull()
  expect(validateRoomTable(later)?.journal).toEqual(validateTable(table)?.journal)
})
