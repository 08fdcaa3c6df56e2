import { must } from '#model/base/refusal.ts'

/** Puts a text on the clipboard. */
export async function copyText(text: string): Promise<void> {
  if (navigator.clipboard) await navigator.clipboard.writeText(text)
  else copySelected(text)
}

/** Browsers keep the clipboard from pages on plain connections, but copy what is selected there. */
function copySelected(text: string): void {
  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (focused instanceof HTMLElement) focused.focus()
  must(isCopied, 'This browser did not let the text be copied.')
}
