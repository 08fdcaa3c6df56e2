/*
 * Checks `isMissing` address by address against one small campaign.
 */
import { expect, test } from 'vitest'
import { campaign, faction, mapRecord, quest } from '#model/testing/campaign.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { isMissing } from './missing-notifier.tsx'

/**
 * The deleted faction must count as missing although its record is still there. No purses are
 * given, so the rows for `party:ana` and `party:eve` rest on those that `campaign` supplies by
 * itself.
 */
const table = campaign({
  journal: {
    world: { ...emptyWorld(), maps: [mapRecord('vale')] },
    quests: { quests: [quest({ id: 'bell' })] },
    factions: [faction({ id: 'guild' }), faction({ id: 'thieves', deleted: true })],
  },
})

// `new` stands for a record still to be made, so it isn't missing.
test.each([
  ['/maps?map=vale', false],
  ['/maps?map=crypt', true],
  ['/maps', false],
  ['/features/quests?quest=bell&from=%2Fmaps', false],
  ['/features/quests?quest=toll', true],
  ['/features/quests?quest=new', false],
  ['/features/factions?faction=guild', false],
  ['/features/factions?faction=thieves', true],
  ['/characters?id=party%3Aana', false],
  ['/characters?id=party%3Aeve', true],
  ['/characters?id=kept-in-the-account', false],
])('%s leads to something missing: %s', (address, missing) => expect(isMissing(table, address)).toBe(missing))
