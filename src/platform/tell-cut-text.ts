import { countOf } from '#model/base/text.ts'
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
    tell('The end of your text was left out', maxLength)
  })
  // Nor do they say why the keys do nothing any more.
  document.addEventListener('input', (event) => {
    const { target } = event
    const isTyped = event instanceof InputEvent && !inserts.has(event.inputType)
    if (!isTyped || !(target instanceof HTMLTextAreaElement) || target.maxLength < 0) return
    if (target.value.length >= target.maxLength) tell('This text is full', target.maxLength)
  })
}

function tell(what: string, maxLength: number): void {
  toast.warning(`${what}: there is room for ${countOf(maxLength.toLocaleString('en'), 'character')}.`, {
    id: 'cut-text',
  })
}
