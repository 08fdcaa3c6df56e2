import { must } from '#model/base/refusal.ts'

/**
 * Puts a text on the clipboard. One that has yet to be made is given as a promise, in the press itself: Safari writes
 * nothing that is only asked for afterwards.
 */
export async function copyText(text: string | Promise<string>): Promise<void> {
  const { clipboard } = navigator
  const writing =
    typeof text === 'string'
      ? clipboard?.writeText(text)
      : clipboard?.write?.([
          new ClipboardItem({ 'text/plain': text.then((made) => new Blob([made], { type: 'text/plain' })) }),
        ])
  const isWritten = await writing?.then(
    () => true,
    () => false,
  )
  if (!isWritten) copySelected(await text)
}

/** Browsers keep the clipboard from pages on plain connections, or refuse it, but copy what is selected there. */
function copySelected(text: string): void {
  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  // Or a phone opens its keyboard for it.
  field.readOnly = true
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (focused instanceof HTMLElement) focused.focus()
  must(isCopied, 'This browser did not let the text be copied.')
}
