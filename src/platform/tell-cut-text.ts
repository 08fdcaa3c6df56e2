import { toast } from './toasts.ts'

const inserts = new Set(['insertFromPaste', 'insertFromDrop'])

/** Browsers leave out what a field has no room for: whoever pastes a long text sees its beginning and saves half of it. */
export function tellCutText(): void {
  document.addEventListener('beforeinput', ({ inputType, data, target }) => {
    const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement
    if (!data || !isField || target.maxLength < 0 || !inserts.has(inputType)) return
    const { maxLength, value, selectionStart, selectionEnd } = target
    const kept = value.length - ((selectionEnd ?? 0) - (selectionStart ?? 0))
    if (kept + data.replaceAll('\r\n', '\n').length <= maxLength) return
    const room = maxLength.toLocaleString('en')
    toast.warning(`The end of your text was left out: there is room for ${room} characters.`, { id: 'cut-text' })
  })
}
