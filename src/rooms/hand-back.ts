import { copyText } from '#platform/copy-text.ts'
import { toast } from '#platform/toasts.ts'
import { claimDraft, keepWithoutForm } from '#storage/device/kept-drafts.ts'
import { campaignDraftPlace } from '#storage/device/whose.ts'

interface KeptText {
  /** Its key on the device. */
  id: string
  done: () => void
}

/** Keeps what is handed back until somebody has taken it: phones end a page in the background without a question. */
function keepText(why: string, text: string): KeptText | undefined {
  const place = campaignDraftPlace()
  if (place === undefined) return undefined
  const id = keepWithoutForm(place, why, text)
  const draft = claimDraft(id)
  // Whoever gets the device takes the message away, and not the text.
  return { id, done: () => void draft.then((kept) => kept?.end(campaignDraftPlace() !== place)) }
}

/** Gives somebody a text that has no other place any more. It stays in sight until it is copied or closed: then it is `done`. */
export function handBack(why: string, text: string, kept = keepText(why, text)): void {
  const message = toast.warning(why, {
    ...(kept && { id: kept.id, onDismiss: kept.done }),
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
  for (const { subject, text } of halfWritten)
    handBack(`What you were writing (${subject}) isn’t saved. Copy it to keep it.`, text)
  halfWritten.clear()
}
