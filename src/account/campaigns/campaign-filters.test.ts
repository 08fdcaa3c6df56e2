/*
 * Checks the campaign filters and the search for namesakes against small hand-made members. The
 * `member` helper fills in an open, unarchived player's seat, so a case names just the fields that
 * matter to it.
 */
import { expect, test } from 'vitest'
import type { LibraryMember } from '#contract/accounts/account-operations.ts'
import { type CampaignFilters, filterLibraryCampaigns, namesakesOf, noFilters } from './campaign-filters.ts'

const member = (fields: Partial<LibraryMember>) =>
  ({
    code: 'K7MQ2P',
    name: 'Saltmarsh',
    role: 'player',
    archived: false,
    closed: false,
    viewOnly: false,
    ...fields,
  }) as LibraryMember

/**
 * The third room is both closed and view-only: it is found under “closed” but not under “viewing”,
 * which pins down that closed wins.
 */
const members = [
  member({ code: 'ABCX2P', role: 'dm' }),
  member({ code: 'R2VN8C', name: 'Abc Keep', viewOnly: true }),
  member({ code: 'P3XW9D', closed: true, viewOnly: true }),
  member({ code: 'M9KD3J', role: '' }),
  member({ code: 'B6YT4H', archived: true }),
]

test.each<[Partial<CampaignFilters>, string[]]>([
  [{}, ['ABCX2P', 'R2VN8C', 'P3XW9D', 'M9KD3J']],
  [{ search: ' ABC ' }, ['ABCX2P', 'R2VN8C']],
  [{ role: 'unavailable' }, ['M9KD3J']],
  [{ state: 'viewing' }, ['R2VN8C']],
  [{ state: 'closed' }, ['P3XW9D']],
  [{ state: 'active', role: 'player', showsArchived: true }, ['B6YT4H']],
])('%j finds %j', (filters, codes) => {
  expect(filterLibraryCampaigns(members, { ...noFilters, ...filters }).map(({ code }) => code)).toEqual(codes)
})

// Two rooms without a name aren't namesakes, while “Saltmarsh” and a `campaignName` of “saltmarsh”
// are, whatever their case.
test('rooms are taken for each other by the names that their rows show', () => {
  const nameless = [member({ name: '' }), member({ code: 'R2VN8C', name: '' })]
  const [own, inRoom] = [member({ code: 'XABC2P' }), member({ code: 'P3XW9D', name: '', campaignName: 'saltmarsh' })]
  const all = [...nameless, own, inRoom]
  expect(all.map((one) => namesakesOf(one, all).map(({ code }) => code))).toEqual([[], [], ['P3XW9D'], ['XABC2P']])
})
