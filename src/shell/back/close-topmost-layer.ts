import { askConfirm, runAgreed } from '#platform/dialogs.ts'
import { closeTopLayer, isBackLayerElement, runBackHandlers } from './back-layers.ts'

const overlays = 'dialog[open], [role="dialog"], [role="alertdialog"], [data-radix-menu-content]'

const atOnce = (press: () => void) => press()

/**
 * Closes what lies over the screen; false when nothing does. What closes a dialog may change the address as well: `when`
 * has it wait until that can be.
 */
export function closeTopmostOverlay(when = atOnce): boolean {
  const overlay = topmostOverlay()
  if (closeTopLayer(overlay)) return true
  const press = overlay && closingPress(overlay)
  if (press) when(press)
  return press !== undefined
}

/** One step back inside the page, as a thumb expects it: what lies on top goes first. */
export function closeTopmostLayer(): boolean {
  if (closeTopmostOverlay()) return true
  const disclosure = topmostDisclosure()
  if (!disclosure) return runBackHandlers()
  disclosure.open = false
  disclosure.querySelector('summary')?.focus({ preventScroll: true })
  return true
}

function topmostOverlay(): Element | undefined {
  return Array.from(document.querySelectorAll(overlays)).findLast(
    (element) =>
      element.getAttribute('aria-modal') !== 'false' &&
      element.getClientRects().length > 0 &&
      !isBackLayerElement(element),
  )
}

/** What closes it: a question is answered with no. */
function closingPress(overlay: Element): (() => void) | undefined {
  const close = overlay.querySelector<HTMLElement>('[aria-label="Close"], [data-dialog-cancel]')
  if (close) return () => (hasTyped(overlay) ? void discardTyped(close) : close.click())
  if (!overlay.closest('[data-radix-popper-content-wrapper]')) return undefined
  return () => overlay.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
}

/** What stood in the fields when they first had the focus. */
const untouched = new WeakMap<Element, string>()
const isField = (element: unknown) => element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement

globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (isField(target) && !untouched.has(target)) untouched.set(target, target.value)
})

/** Fields outside of a form save what they hold by themselves; a search or a password is soon typed again. */
function hasTyped(overlay: Element): boolean {
  const fields = overlay.querySelectorAll('textarea, form input:not([type=search], [type=password], [role=combobox])')
  return Array.from(fields).some((field) => isField(field) && field.value !== (untouched.get(field) ?? field.value))
}

async function discardTyped(close: HTMLElement): Promise<void> {
  const question = {
    title: 'Discard unsaved changes?',
    body: 'What you typed here isn’t saved yet.',
    tone: 'discard',
  } as const
  if (await askConfirm(question)) runAgreed(() => close.click())
}

/** Folds that lie over the page like a menu. */
function topmostDisclosure(): HTMLDetailsElement | undefined {
  return Array.from(document.querySelectorAll('details[open]')).findLast(
    (details): details is HTMLDetailsElement =>
      details instanceof HTMLDetailsElement &&
      (details.hasAttribute('data-back-close') ||
        Array.from(details.children).some(
          (child) => child.tagName !== 'SUMMARY' && /absolute|fixed/.test(getComputedStyle(child).position),
        )),
  )
}
