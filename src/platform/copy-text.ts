import { must } from '#model/base/refusal.ts'

/** Puts a text on the clipboard. */
export async function copyText(text: string): Promise<void> {
  const isWritten = await navigator.clipboard?.writeText(text).then(
    () => true,
    () => false,
  )
  if (!isWritten) copySelected(text)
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
