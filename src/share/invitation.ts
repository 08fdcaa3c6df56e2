import { useRouter, useSearch } from '@tanstack/react-router'
import type { RoomLookup } from '#contract/rooms/room-answers.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'

/** What an invitation link says. */
export interface Invitation {
  code: string
  /** The session that it leads to. */
  session: string
  /** The character that is meant for whoever gets it. */
  character: string
  /** Lets somebody back in whom the DM had sent away. */
  invitation: string
}

type NewInvitation = Pick<Invitation, 'code' | 'session'> & Partial<Invitation>

export function joinLinkUrl({ code, session, character, invitation }: NewInvitation): string {
  const url = new URL('/share', appOrigins.website)
  url.searchParams.set('join', code)
  url.searchParams.set('session', session)
  if (character) url.searchParams.set('character', character)
  if (invitation) url.searchParams.set('invitation', invitation)
  return url.href
}

/** Whoever is let back in may play somebody else: their own character may have another player by now. */
export function assertLeadsIn({ character, invitation }: Invitation, characters: RoomLookup['characters']): void {
  must(
    !character || invitation || findById(characters, character),
    'The invited character is unavailable. Ask the DM to release it or send a new invitation.',
  )
}

/** The invitation that the page was opened with; without one, its code is empty. */
export function useInvitation(): Invitation {
  const search: Record<string, string | undefined> = useSearch({ strict: false })
  // In a message, the sentence around a link ends up in it.
  const read = (name: string) => (search[name] ?? '').replace(/[\s.,;:!?)\]>"'”’*]+$/, '')
  return {
    code: read('join').trim().toUpperCase(),
    session: read('session'),
    character: read('character'),
    invitation: read('invitation'),
  }
}

/** Takes the invitation out of the address, and leaves the rest of it. */
export function useClearInvitation(): () => void {
  const router = useRouter()
  return () => {
    const rest = new URLSearchParams(router.state.location.searchStr)
    for (const name of ['join', 'invitation', 'character', 'session']) rest.delete(name)
    navigateTo(router, `/share?${rest}`, { replace: true })
  }
}

/** Whether a text can be a room's code, alone or followed by a dot and the session that it leads to. */
export function isRoomCode(text: string): boolean {
  return /^[A-Z\d]{4,12}(?:\.[A-F\d-]{36})?$/i.test(text)
}
