import { copyText } from '#platform/copy-text.ts'
import { toast } from '#platform/toasts.ts'

/** Gives somebody a text that has no other place any more. It stays in sight until it is copied or closed: then it is `done`. */
export function handBack(why: string, text: string, { id, done }: { id?: string; done?: () => void } = {}): void {
  const message = toast.warning(why, {
    ...(id && { id }),
    ...(done && { onDismiss: done }),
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
