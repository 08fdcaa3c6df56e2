import { countOf } from '#model/base/text.ts'
import { toast } from './toasts.ts'

const atOnce = new Set(['insertFromPaste', 'insertFromDrop', 'insertText'])

/**
 * Browsers leave out what a field has no room for: whoever pastes or dictates a long text sees its beginning and saves half
 * of it. Nor do they say why the keys do nothing any more.
 */
export function tellCutText(): void {
  document.addEventListener('beforeinput', ({ inputType, data, target }) => {
    if (!isLimited(target) || !inputType.startsWith('insert')) return
    const { maxLength, value, selectionStart, selectionEnd } = target
    const room = maxLength - value.length + (selectionEnd ?? 0) - (selectionStart ?? 0)
    const { length } = data?.replaceAll('\r\n', '\n') ?? ''
    if (atOnce.has(inputType) && length > Math.max(room, 1)) tellLeftOut(target)
    else if (room <= 0 && target instanceof HTMLTextAreaElement) tell('This text is full', maxLength)
  })
  // Phones write what they hear as one word, which may be longer than the field until it ends.
  document.addEventListener('compositionend', ({ data, target }) => {
    if (isLimited(target) && target.value.length >= target.maxLength && !target.value.includes(data))
      tellLeftOut(target)
  })
}

const isLimited = (target: EventTarget | null): target is HTMLTextAreaElement | HTMLInputElement =>
  (target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement) && target.maxLength >= 0

const tellLeftOut = ({ maxLength }: HTMLTextAreaElement | HTMLInputElement) =>
  tell('The end of your text was left out', maxLength)

function tell(what: string, maxLength: number): void {
  toast.warning(`${what}: there is room for ${countOf(maxLength.toLocaleString('en'), 'character')}.`, {
    id: 'cut-text',
  })
}
