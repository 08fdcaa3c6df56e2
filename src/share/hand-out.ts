import { toast } from '#platform/toasts.ts'
import { copyText } from '#platform/copy-text.ts'
import { askPrompt, type PromptOptions } from '#platform/dialogs.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { joinLinkUrl } from './invitation.ts'

type InvitingRoom = Pick<RoomState, 'code' | 'inviteSession' | 'sessionId'>

const sessionOf = ({ inviteSession, sessionId }: InvitingRoom) => inviteSession || sessionId

/** What a player can type or paste in place of a link. */
function sessionCode(room: InvitingRoom): string {
  return [room.code, sessionOf(room)].filter(Boolean).join('.')
}

export function copySessionCode(room: InvitingRoom): Promise<void> {
  return copyOrShow(sessionCode(room), {
    done: 'Room code copied.',
    title: 'Copy session code',
    label: 'Session code',
    body: 'Copying was blocked. Select the code and copy it yourself.',
  })
}

/** Gives the link to whatever the device shares with; where that is nothing, it is copied. */
export async function shareJoinLink(room: InvitingRoom): Promise<void> {
  const url = joinLinkUrl({ code: room.code, session: sessionOf(room) })
  const copy = () => copyOrShow(url, { done: 'Join link copied.', title: 'Share join link', label: 'Join link' })
  if (!navigator.share) return copy()
  try {
    await navigator.share({
      title: 'Join Coinreckoner',
      text: `Join my Coinreckoner room. Code: ${sessionCode(room)}`,
      url,
    })
  } catch (error) {
    // The user thought better of it, or has tapped twice and sees it already.
    const isSeen =
      error instanceof Error &&
      (/^(?:Abort|InvalidState)Error$/.test(error.name) || /cancel|dismiss/i.test(error.message))
    if (!isSeen) await copy()
  }
}

/** For one player, with the character that is meant for them. */
export function copyCharacterLink(room: InvitingRoom, character: string): Promise<void> {
  return copyOrShow(joinLinkUrl({ code: room.code, session: sessionOf(room), character }), {
    done: 'Current session invitation copied.',
    title: 'Copy link',
    label: 'Invitation link',
  })
}

/**
 * For somebody whom the DM had sent away, and lets back in, or who goes on with their character on another device. Between
 * sessions nobody can join, and the next one has another link.
 */
export async function copyFreshInvitation(
  room: InvitingRoom & Pick<RoomState, 'viewOnly'>,
  invitation: string,
  character = '',
): Promise<void> {
  if (room.viewOnly) toast.info('When play resumes, copy the fresh invitation in Room settings.')
  else
    await copyOrShow(joinLinkUrl({ code: room.code, session: sessionOf(room), character, invitation }), {
      done: 'Fresh invitation copied',
      title: 'Copy fresh invitation',
      label: 'Invitation link',
    })
}

/** Where a browser lets nothing be copied, the text stands there to be selected. */
async function copyOrShow(text: string, { done, ...prompt }: PromptOptions & { done: string }): Promise<void> {
  const body = 'Copying was blocked. Select the link and copy it yourself.'
  try {
    await copyText(text)
    toast.success(done)
  } catch {
    await askPrompt({ body, ...prompt, defaultValue: text, confirmLabel: 'Done' })
  }
}
