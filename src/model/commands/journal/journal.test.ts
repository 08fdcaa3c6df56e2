/*
 * Checks the journal's commands by applying them to a campaign with two player characters, an NPC
 * and one ended session. Most cases look for the exact refusal; the others follow what a repeated
 * command does and what the DM's clearing commands leave behind. Later steps build on the tables
 * returned by earlier ones.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { SharePart } from '../../rules/journal/player-share.ts'
import { campaign, dm, player, purse } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const session = { id: 's1', name: 'First', startedAt: 0, endedAt: 5 }
const table = campaign({
  purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'mira', control: 'npc' })],
  journal: { ...campaign().journal, sessions: [session] },
})
/**
 * A valid party note by Ana. The tests spread it and change only the fields that matter to them.
 */
const note = {
  id: 'c',
  kind: 'journal-note',
  title: 'Day one',
  text: 'Rain.',
  visibility: 'party',
  purseId: 'ana',
} satisfies CommandInput

// Each row changes the valid note just enough to break one rule. The session s2 in the recap row
// doesn't exist, since the table holds only s1.
test.each([
  ['a private DM note by a player', player('ana'), { visibility: 'dm' }, 'Only the DM can perform this action.'],
  ['for somebody else’s character', player('ana'), { purseId: 'ben' }, 'You do not have permission'],
  ['a link to no report', dm, { reportIds: ['x'] }, 'Session report not found.'],
  [
    'the recap of no session',
    dm,
    { id: 'recap:s2', purseId: '' },
    'Choose an existing campaign session for this recap.',
  ],
  [
    'a private recap',
    dm,
    { id: 'recap:s1', visibility: 'dm', purseId: '' },
    'A session recap is shared as a party journal entry.',
  ],
])('an entry is refused: %s', (_, actor, fields, sentence) =>
  expect(() => applyCommand(table, actor, unchecked({ ...note, ...fields }))).toThrow(sentence),
)

// The recap is refused the second time by its own rule and the plain note by the general one about
// taken ids, hence the two different sentences.
test('a recap is shared once, and no entry takes another’s place', () => {
  const recap = { ...note, id: 'recap:s1', purseId: '' }
  const shared = applyCommand(table, dm, recap)
  expect(() => applyCommand(shared, dm, recap)).toThrow("This session's recap is already shared.")
  const written = applyCommand(table, player('ana'), note)
  expect(() => applyCommand(written, player('ana'), note)).toThrow('This journal entry identity already exists.')
})

test('the summary of an award is kept once, for its own encounter', () => {
  const provenance = { kind: 'encounter-loot' as const, encounterId: 'e1', receiptId: 'r1' }
  const summary = { ...note, purseId: '', provenance }
  const once = applyCommand(table, dm, summary)
  expect(once.journal.entries?.[0]?.id).toBe('encounter-loot:r1')
  // A repeat under another command id must return the very same table, not merely an equal one.
  // With encounter e2 for the same receipt it is refused instead.
  expect(applyCommand(once, dm, { ...summary, id: 'd' })).toBe(once)
  const other = { ...summary, id: 'd', provenance: { ...provenance, encounterId: 'e2' } }
  expect(() => applyCommand(once, dm, other)).toThrow(
    'This award receipt already belongs to another encounter summary.',
  )
})

// Mira is an NPC and Ana is the sender herself, so neither counts as another player character.
test.each([
  ['to the DM’s character', player('ana'), { to: 'player', recipientId: 'mira' }, 'Choose another player character.'],
  ['to oneself', player('ana'), { to: 'player', recipientId: 'ana' }, 'Choose another player character.'],
  ['as another’s character', player('ana'), { to: 'dm', purseId: 'ben' }, 'You do not have permission'],
  ['to the DM from nobody', dm, { to: 'dm', purseId: '' }, 'Choose a recipient.'],
])('a message %s is refused', (_, actor, fields, sentence) =>
  expect(() =>
    applyCommand(table, actor, unchecked({ id: 'm', kind: 'message', purseId: 'ana', text: 'Hi', ...fields })),
  ).toThrow(sentence),
)

// The second message differs in its text alone. It must be refused and not replace the first under
// the same id.
test('no message takes the place of another', () => {
  const sent = applyCommand(table, dm, { id: 'm', kind: 'message', to: 'party', purseId: '', text: 'Hi' })
  expect(() => applyCommand(sent, dm, { id: 'm', kind: 'message', to: 'party', purseId: '', text: 'Ho' })).toThrow(
    'already identifies',
  )
})

test('the DM makes room: what a player asked for and wrote goes, and ended sessions go by their times', () => {
  const ana = player('ana')
  const rope = { purseId: 'ana', copper: 5, note: 'Rope' }
  // Ana's entry "mine" is for a player only and "ours" is for the party. This lets the two parts,
  // private and shared, be told apart below.
  let asked = applyCommand(table, ana, { ...note, id: 'mine', visibility: 'player' })
  asked = applyCommand(asked, ana, { ...note, id: 'ours' })
  asked = applyCommand(asked, ana, { kind: 'loan', id: 'l', ...rope })
  asked = applyCommand(asked, ana, { kind: 'payment-request', id: 'p', ...rope })
  const clear = (now: typeof table, part: SharePart) =>
    applyCommand(now, dm, { kind: 'share-clear', id: part, purseId: 'ana', part })
  // Every clearing starts from the same table, so each result shows what that one part takes:
  // private leaves "ours", shared leaves "mine", and requests empties loans and payment requests
  // but keeps both entries.
  expect(clear(asked, 'private').journal.entries?.map(({ id }) => id)).toEqual(['ours'])
  expect(clear(asked, 'shared').journal.entries?.map(({ id }) => id)).toEqual(['mine'])
  const { loans, journal } = clear(asked, 'requests')
  expect([loans, journal.requests, journal.entries?.length]).toEqual([[], [], 2])
  // Nobody has sent a message, so there is nothing to clear and the same table comes back.
  expect(clear(asked, 'talk')).toBe(asked)
  expect(() => applyCommand(asked, ana, { kind: 'share-clear', id: 'c', purseId: 'ana', part: 'private' })).toThrow(
    'Only the DM',
  )

  // The first session has ended and the second is still running. Both carry lists of ledger ids.
  const sessions = [
    { ...session, startLedgerIds: [], endLedgerIds: ['a'] },
    { id: 's2', name: 'Second', startedAt: 6, startLedgerIds: ['a'] },
  ]
  const playing = campaign({ journal: { ...campaign().journal, sessions } })
  const shorter = applyCommand(playing, dm, { kind: 'session-lines-clear', id: 'c' })
  // The ended session loses its lists and equals the bare one again, with its times kept. The
  // running session keeps its starting list.
  expect(shorter.journal.sessions).toEqual([session, sessions[1]])
})
