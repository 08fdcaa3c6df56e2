import { must } from '#model/base/refusal.ts'
import { type ChatNote, normalizeMessages } from '#model/records/notes/chat-note.ts'
import { randomId } from '#contract/cryptography.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { roomLink } from '../state/room-link.ts'

interface MessageDraft {
  from: ChatNote['from']
  to: 'party' | 'dm'
  /** The character whose thread it belongs to. */
  purseId: string
  text: string
}

/** Writes messages into the campaign of this device; a shared room has a command for it. */
export function sendLocalMessages(drafts: readonly MessageDraft[]): CampaignEdit {
  const { joined, mine } = roomLink()
  must(!joined || mine, 'It is not your turn.')
  const at = Date.now()
  const notes = normalizeMessages(drafts.map((draft) => ({ ...draft, id: randomId(), at })))
  must(notes.length > 0, 'Write a message first.')
  return appendMessages(notes)
}

/** Adds the messages that the campaign doesn't have yet. */
export function appendMessages(notes: readonly ChatNote[]): CampaignEdit {
  return ({ before, draft }) => {
    const held = new Set(before.notes.map(({ id }) => id))
    draft.notes.push(...normalizeMessages(notes).filter(({ id }) => !held.has(id)))
  }
}
