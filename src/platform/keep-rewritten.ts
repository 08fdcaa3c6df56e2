const isField = (target: EventTarget | null) =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

interface FieldText {
  typed: string
  rewritten?: string
  /** How often somebody has come back to that by deleting what they wrote: so often, there is more to take back. */
  returns: number
}

/**
 * Chromium goes on taking back the words of a Japanese or a suggesting keyboard where the page has written the text anew
 * since: with Ctrl+Z, 12 hit points became 1512. Whoever has gone back to what the page wrote is at the beginning.
 */
export function keepRewrittenTexts(): void {
  const texts = new WeakMap<EventTarget, FieldText>()
  document.addEventListener('beforeinput', (event) => {
    const { target, inputType } = event
    if (!isField(target)) return
    const { value } = target
    const known = texts.get(target) ?? { typed: value, returns: 0 }
    const text = known.typed === value ? known : { typed: value, rewritten: value, returns: 0 }
    texts.set(target, text)
    if (inputType !== 'historyUndo' || value !== text.rewritten) return
    if (text.returns === 0) event.preventDefault()
    else text.returns -= 1
  })
  // Before anybody hears of the text, and mends it.
  const note = (event: Event) => {
    const { target } = event
    const text = target && texts.get(target)
    if (!text || !isField(target)) return
    text.typed = target.value
    const isDeleted = event instanceof InputEvent && /^(?:delete|historyRedo)/.test(event.inputType)
    if (isDeleted && target.value === text.rewritten) text.returns += 1
  }
  document.addEventListener('input', note, { capture: true })
}
