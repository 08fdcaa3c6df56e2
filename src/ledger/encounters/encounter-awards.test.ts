/*
 * Checks what the DM is told after publishing a loot summary, and that an encounter of another
 * campaign is turned away. The journal command is mocked, so a test picks its outcome, while the
 * room link and active campaign come from the real state modules.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { encounterAwards } from './encounter-awards.ts'

/**
 * Vitest moves `vi.mock` above the imports, so the mock must be hoisted too, or its factory would
 * read it before it is set.
 */
const send = vi.hoisted(() => vi.fn<() => Promise<CommandOutcome>>())
vi.mock('../run.ts', () => ({ runCommand: send }))

beforeEach(() => send.mockReset())

const awarded = {
  id: 'ambush',
  code: 'K7MQ2P',
  status: 'awarded',
  award: { receiptId: 'r', at: 0 },
  body: newEncounter(),
} as unknown as EncounterDetail

/** What the DM hears of publishing the summary, in a room of this code. */
async function publish(code: string, live: boolean): Promise<string> {
  setRoomLink({ joined: true, code, mine: true, live, who: '' })
  onTestFinished(() => setRoomLink())
  let told = ''
  const act = async (action: (saved: EncounterDetail) => Promise<string>) => {
    told = await action(awarded).catch((fault: Error) => fault.message)
    return true
  }
  // Gives the same detail again, so the receipt in the fresh answer matches the one in the saved
  // encounter.
  const ask = async () => awarded
  const campaignId = getActiveCampaignId()
  const awards = encounterAwards({ id: 'ambush', campaignId, ask: ask as never, act, done: async (notice) => notice })
  await awards.publishLootSummary('')
  return told
}

test.each([
  ['committed', true, 'Loot summary saved in the party journal.'],
  ['pending', true, 'Loot summary is pending. Check or retry Multiplayer sync before repeating it.'],
  ['pending', false, 'Loot summary is pending in this campaign turn. Submit the turn to save it for party readers.'],
] as const)('a summary that is %s, live: %s, is told as such', async (status, live, expected) => {
  send.mockResolvedValue({ status })
  expect(await publish('K7MQ2P', live)).toBe(expected)
})

test('a summary never comes into the journal of another campaign', async () => {
  // "OTHER1" differs from the encounter's code "K7MQ2P", so the first check refuses before the
  // command is reached.
  expect(await publish('OTHER1', true)).toContain('Resume this encounter’s campaign')
  expect(send).not.toHaveBeenCalled()
})
