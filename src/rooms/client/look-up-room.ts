import type { RoomLookup } from '#contract/rooms/room-answers.ts'
import { findCharacters } from './ask-room.ts'

/** What somebody types or was sent: the room's code, and after a dot the session that the invitation leads to. */
export function readInvitation(input: string, sessionId?: string): { code: string; sessionId?: string } {
  const [code = '', session] = input.trim().split('.')
  // Phones write capitals into the field for a code.
  return { code: code.toUpperCase(), sessionId: sessionId ?? session?.toLowerCase() }
}

/** The characters that one may join with. It needs none of the game's rules, so that whoever was invited sees them soon. */
export function lookupRoom(codeInput: string, sessionId?: string): Promise<RoomLookup> {
  return findCharacters(readInvitation(codeInput, sessionId))
}
