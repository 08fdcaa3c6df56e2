/*
 * Tables of names and the title that each must lead to, for the open campaign, for names told to
 * players and for the library. Both base records are in a room with a code, so a row changes only
 * what its case is about.
 */
import { expect, test } from 'vitest'
import { campaignTitle, cleanCampaignName, libraryCampaignName } from './campaign-names.ts'

/**
 * Two spaces on purpose: folded and in lower case this is `new campaign`, which counts as no name.
 */
const dm = { joined: true, code: 'ABCD', role: 'dm', deviceName: 'New  campaign' } as const
const player = { ...dm, role: 'player', deviceName: 'My own secret plans' } as const

test.each([
  ['a DM’s own name', { ...dm, deviceName: 'Crypt', roomName: 'Tomb' }, 'Crypt'],
  ['the room’s, where the device’s says nothing', { ...dm, roomName: 'Crypt of Ash' }, 'Crypt of Ash'],
  ['the code, where neither does', { ...dm, roomName: 'Campaign' }, 'Shared campaign · ABCD'],
  ['for a player, the room’s', { ...player, roomName: 'Saltmarsh', libraryName: 'Monday' }, 'Saltmarsh'],
  ['for a player, else the library’s', { ...player, libraryName: 'Monday' }, 'Monday'],
  ['for a player, never the device’s', player, 'Shared campaign · ABCD'],
  ['outside a room, whatever the device has', { ...dm, joined: false, deviceName: ' ' }, 'Campaign'],
])('a campaign is called by %s', (_, names, title) => expect(campaignTitle(names)).toBe(title))

// The second row has 61 characters: cut to 60 it ends in a space, and trimming leaves 59.
test.each([
  ['Crypt\tof \u0007 Ash ', 'Crypt of Ash'],
  [`${'a'.repeat(59)} b`, 'a'.repeat(59)],
  ['Shared campaign · AB12', undefined],
  ['Shared campaign · AB12 (restored)', undefined],
  ['Party overview (this device 2)', undefined],
  [' dungeon  Master', undefined],
  [7, undefined],
])('players are told %j as %j', (name, told) => expect(cleanCampaignName(name)).toBe(told))

// In lower case too, `campaign` counts as no name, so only the code is left.
test('a library calls a campaign without a name as its header does', () => {
  expect(libraryCampaignName({ name: '', campaignName: 'campaign', code: 'ABCD' })).toBe('Shared campaign · ABCD')
})
