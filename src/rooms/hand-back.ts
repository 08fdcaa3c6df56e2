import type { CampaignTable } from '#model/records/campaign-table.ts'
import { copyText } from '#platform/copy-text.ts'
import { settledSaves } from '#platform/saves.ts'
import { toast } from '#platform/toasts.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { claimDraft, forgetDrafts, keepWithoutForm, keptDrafts } from '#storage/device/kept-drafts.ts'
import {
  campaignDraftPlace,
  isOthersDraft,
  subscribeVerifiedAccount,
  windowDraftPlace,
  windowUser,
} from '#storage/device/whose.ts'
import type { RoomSeat } from '#storage/device/room/room-seat.ts'
import { roomLink } from '#storage/state/room-link.ts'

interface KeptText {
  /** Its key on the device. */
  id: string
  place: string
  end: (isNeeded: boolean) => void
}

/** Keeps what is handed back until somebody has taken it: phones end a page in the background without a question. */
function keepText(why: string, text: string, place = campaignDraftPlace()): KeptText | undefined {
  if (place === undefined) return undefined
  const id = keepWithoutForm(place, why, text)
  const draft = claimDraft(id)
  return { id, place, end: (isNeeded) => void draft.then((kept) => kept?.end(isNeeded)) }
}

let user = windowUser()
const messages = new Set<string>()

/** Whoever gets the device or the window takes the messages away, and not the texts. */
subscribeVerifiedAccount(() => {
  if (user === windowUser()) return
  for (const id of messages) toast.dismiss(id)
  messages.clear()
  user = windowUser()
})

/** Gives somebody a text that has no other place any more. It stays in sight until that one has copied or closed it. */
export function handBack(why: string, text: string, kept = keepText(why, text)): string | number {
  const writer = windowUser()
  const end = () => kept?.end(writer !== windowUser() || isOthersDraft(kept.place))
  if (kept) messages.add(kept.id)
  const message = toast.warning(why, {
    ...(kept && { id: kept.id, onDismiss: end }),
    duration: Infinity,
    className: 'toast-two-buttons',
    description: text,
    action: {
      label: 'Copy',
      onClick: (event) => {
        event.preventDefault()
        copyText(text).then(
          () => toast.dismiss(message),
          () => toast.error('Copy is unavailable. Select and copy the message instead.'),
        )
      },
    },
  })
  return message
}

interface HalfWritten {
  /** What it is called where it could be lost, as in "quest note". */
  subject: string
  text: string
}

const halfWritten = new Set<HalfWritten>()

/** Notes what somebody is writing. Gives the way to say that it is saved, or gone. */
export function noteHalfWritten(writing: HalfWritten): () => void {
  halfWritten.add(writing)
  return () => void halfWritten.delete(writing)
}

/** For when a room begins or ends here: screens start afresh then, and often nobody could be asked first. */
export function handBackHalfWritten(): void {
  for (const { subject, text } of halfWritten) {
    const message = handBackForGood(unsavedText(subject), text)
    stands(text).then(
      (isSaved) => isSaved && toast.dismiss(message),
      () => undefined,
    )
  }
  halfWritten.clear()
}

/** Whether the campaign has a text once all is saved that was on its way. */
async function stands(text: string): Promise<boolean> {
  await settledSaves()
  return standsIn(await readCampaign(), text)
}

export function standsIn(table: CampaignTable, text: string): boolean {
  const campaign = JSON.stringify(table)
  return text.split('\n\n').every((part) => campaign.includes(JSON.stringify(part.trim()).slice(1, -1)))
}

const unsavedText = (subject?: string) =>
  `What you were writing ${subject ? `(${subject}) ` : ''}isn’t saved. Copy it to keep it.`

/** Of a form that nobody can send any more. */
export async function handBackUnsaved(subject: string, text: string): Promise<void> {
  if (text.trim() && !(await stands(text))) handBack(unsavedText(subject), text)
}

/** Where a player's seat ends, nobody writes with it again. */
function handBackForGood(why: string, text: string): string | number {
  const place = campaignDraftPlace()
  const { code, seatId } = roomLink()
  return handBack(why, text, keepText(why, text, place === `${code}/${seatId}` ? windowDraftPlace() : place))
}

type GoneSeat = Pick<RoomSeat, 'code' | 'seatId' | 'userId'>

/** All that somebody wrote with a seat that is gone, also on an earlier page, and what the room had refused before. */
export function handBackFromSeat(seat: GoneSeat): void {
  const open = Array.from(halfWritten, ({ text }) => text)
  handBackHalfWritten()
  handBackKept(seat, open)
}

/** The same for whoever sits in another seat already: what is open there stays theirs to save. */
export function handBackKept({ code, seatId, userId }: GoneSeat, open: readonly string[] = []): void {
  for (const { key, topic, fields } of keptDrafts(`${code}/${seatId}`)) {
    const text = topic?.why ? String(fields.is['text']) : newText(fields.was, fields.is)
    // A form may show the same in other words: a sheet does, field by field.
    if (!text || text.split('\n').every((line) => open.some((shown) => shown.includes(line)))) continue
    toast.dismiss(key)
    const why = topic?.why ?? unsavedText(topic?.subject)
    handBack(why, text, keepText(why, text, windowDraftPlace(userId)))
  }
  forgetDrafts(`${code}/${seatId}/`)
}

/** All that was written as a text, and not chosen. */
export function newText(base: object, draft: object): string {
  const before = new Set(textsIn(base))
  return textsIn(draft)
    .filter((text) => !before.has(text))
    .join('\n\n')
}

/** A choice, an id or a picture's address is one word of small letters. Many languages write whole pages without a space. */
const isWritten = (value: string) => /\s|^[A-Z]|\P{ASCII}/u.test(value.trim())

function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return isWritten(value) ? [value] : []
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : []
}
