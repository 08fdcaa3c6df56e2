const isField = (target: EventTarget | null) =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

/**
 * Chromium goes on taking back the words of a Japanese or a suggesting keyboard where the page has written the text anew
 * since: with Ctrl+Z, 12 hit points became 1512. Whoever has gone back to what the page wrote is at the beginning.
 */
export function keepRewrittenTexts(): void {
  const texts = new WeakMap<EventTarget, { typed: string; rewritten?: string | undefined }>()
  document.addEventListener('beforeinput', (event) => {
    const { target, inputType } = event
    if (!isField(target)) return
    const { value } = target
    const known = texts.get(target)
    const rewritten = known && known.typed !== value ? value : known?.rewritten
    texts.set(target, { typed: value, rewritten })
    if (inputType === 'historyUndo' && value === rewritten) event.preventDefault()
  })
  // Before anybody hears of the text, and mends it.
  const note = ({ target }: Event) => {
    const known = target && texts.get(target)
    if (known && isField(target)) known.typed = target.value
  }
  document.addEventListener('input', note, { capture: true })
}
