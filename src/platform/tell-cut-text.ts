import { countOf } from '#model/base/text.ts'
import { toast } from './toasts.ts'

const pastes = new Set(['insertFromPaste', 'insertFromDrop'])

/**
 * Browsers leave out what a field has no room for: whoever pastes a long text sees its beginning and saves half of it. Nor
 * do they say why the keys do nothing any more.
 */
export function tellCutText(): void {
  document.addEventListener('beforeinput', ({ inputType, data, target }) => {
    const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement
    if (!isField || target.maxLength < 0 || !inputType.startsWith('insert')) return
    const { maxLength, value, selectionStart, selectionEnd } = target
    const room = maxLength - value.length + (selectionEnd ?? 0) - (selectionStart ?? 0)
    if (pastes.has(inputType)) {
      if (data && data.replaceAll('\r\n', '\n').length > room) tell('The end of your text was left out', maxLength)
    } else if (room <= 0 && target instanceof HTMLTextAreaElement) tell('This text is full', maxLength)
  })
}

function tell(what: string, maxLength: number): void {
  toast.warning(`${what}: there is room for ${countOf(maxLength.toLocaleString('en'), 'character')}.`, {
    id: 'cut-text',
  })
}
