import { closeTopLayer, isBackLayerElement, runBackHandlers } from './back-layers.ts'

const overlays = 'dialog[open], [role="dialog"], [role="alertdialog"], [data-radix-menu-content]'

/** One step back inside the page, as a thumb expects it: what lies on top goes first. */
export function closeTopmostLayer(): boolean {
  const overlay = topmostOverlay()
  if (closeTopLayer(overlay) || (overlay && closeOverlay(overlay))) return true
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

/** Presses what closes it: a question is answered with no. */
function closeOverlay(overlay: Element): boolean {
  const close = overlay.querySelector<HTMLElement>('[aria-label="Close"], [data-dialog-cancel]')
  if (close) close.click()
  else if (overlay.closest('[data-radix-popper-content-wrapper]'))
    overlay.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  else return false
  return true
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
