/*
 * Hands out an encounter's loot and XP and writes its loot summary into the party journal. Each
 * action runs through the keeper's `act`, which passes in the saved encounter and turns a thrown
 * refusal into an error on the screen, so the steps here simply throw. The two awards end in
 * `done`, which reads the newest version; publishing reads the detail first and compares receipts
 * before it runs its command.
 */
import { must, refuse } from '#model/base/refusal.ts'
import type { EncounterXpRequest } from '#model/records/encounters/encounter-xp-request.ts'
import { hasLoot } from '#model/rules/encounters/award-readiness.ts'
import { duplicateXpMessage } from '#model/rules/encounters/encounter-xp.ts'
import { encounterLootJournalNote } from '#model/rules/encounters/loot-journal-note.ts'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { getSeat } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { runCommand } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import type { encounterRequest } from './encounter-request.ts'

interface Keeper {
  id: string
  campaignId: string
  ask: typeof encounterRequest
  act: (action: (saved: EncounterDetail) => Promise<string>) => Promise<boolean>
  done: (notice: string) => Promise<string>
}

/** Stands above the receipt. A message tells of the award aloud. */
export const lootTransferred = 'Loot transferred. This encounter cannot award loot again.'

/** What follows a fight, beside what `keepEncounter` does. */
export function encounterAwards({ id, campaignId, ask, act, done }: Keeper) {
  async function publish({ award, code }: EncounterDetail, sessionId: string): Promise<string> {
    // Without a room the expected code is "device", so an encounter of a room is refused there
    // too, before a request is sent.
    must(
      getSeat().role === 'dm' && code === (roomLink().code ?? 'device'),
      'Resume this encounter’s campaign before adding its summary to the journal.',
    )
    const detail = await ask('encounters/detail', { id })
    const note = encounterLootJournalNote(detail)
    // The receipt in the fresh answer must be the one that the screen has; a note for a different
    // award, or no note, is refused.
    if (!note || note.receiptId !== award?.receiptId)
      refuse('The award could not be confirmed. Reload the encounter before publishing a summary.')
    must(!detail.readOnly, 'Reopen this campaign before adding its summary to the journal.')
    // Checked after the request, because the campaign may have been switched during the wait and
    // the command below names none.
    must(
      campaignId === getActiveCampaignId(),
      'The active campaign changed. Resume the encounter’s campaign and try again.',
    )
    const { title, text, encounterId, receiptId } = note
    // An empty id means no link. While no table is loaded, a chosen session can't be found and is
    // refused as well.
    must(
      !sessionId || getSnapshot().table?.journal.sessions.some((session) => session.id === sessionId),
      'Choose an existing session, or leave the summary unlinked.',
    )
    const { status } = await runCommand({
      kind: 'journal-note',
      title,
      text,
      visibility: 'party',
      purseId: '',
      reportIds: [],
      provenance: { kind: 'encounter-loot', encounterId, receiptId, ...(sessionId && { sessionId }) },
    })
    if (status === 'committed') return 'Loot summary saved in the party journal.'
    return roomLink().live
      ? 'Loot summary is pending. Check or retry Multiplayer sync before repeating it.'
      : 'Loot summary is pending in this campaign turn. Submit the turn to save it for party readers.'
  }

  return {
    /** Hands out the loot as the DM saw it in this `revision`, whatever others change while the question stands. */
    award: (revision: number, xp?: EncounterXpRequest) =>
      act(async ({ body }) => {
        await ask('encounters/award', { id, revision, ...(xp && { xp }) })
        return done(hasLoot(body) ? lootTransferred : 'Encounter finished without loot.')
      }),
    awardXp: (xp: EncounterXpRequest) =>
      act(async () => {
        const { award, duplicate } = await ask('encounters/award-xp', { id, xp })
        // For a duplicate the notice speaks of the XP already on the award; otherwise this is
        // falsy and the plain text below stands.
        const notice = duplicate && award.xp && duplicateXpMessage(award.xp)
        return done(notice || 'XP awarded. This encounter cannot award XP again.')
      }),
    /** Tells the party in the journal that there was loot, once for each award. */
    publishLootSummary: (sessionId: string) => act((saved) => publish(saved, sessionId)),
  }
}
