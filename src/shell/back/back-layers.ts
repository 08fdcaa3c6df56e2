/** Something that a screen draws over itself, such as a menu on a map. */
interface BackLayer {
  element?: () => Element | null | undefined
  /** Gives false where nothing of it is open just now. */
  close: () => unknown
}

/** Gives true when it has taken the press for itself. */
type BackHandler = () => boolean

const layers: BackLayer[] = []
const handlers: BackHandler[] = []

function added<T>(list: T[], entry: T): () => void {
  list.push(entry)
  return () => {
    const index = list.lastIndexOf(entry)
    if (index >= 0) list.splice(index, 1)
  }
}

/** What the Back button closes first; gives the way to take it out again. */
export function registerBackLayer(layer: BackLayer): () => void {
  return added(layers, layer)
}

export const hasBackLayers = (): boolean => layers.length > 0

/** What the Back button does on a screen before it leaves it. */
export function registerBackHandler(handler: BackHandler): () => void {
  return added(handlers, handler)
}

/** Closes the newest layer that is open; inside an element, only what stands there. */
export function closeTopLayer(within?: Element): boolean {
  const isThere = ({ element }: BackLayer) => !within || within.contains(element?.() ?? null)
  return layers.toReversed().some((layer) => isThere(layer) && layer.close() !== false)
}

export function isBackLayerElement(element: Element): boolean {
  return layers.some((layer) => layer.element?.()?.contains(element) ?? false)
}

export function runBackHandlers(): boolean {
  // A copy: a handler may take itself out.
  return handlers.toReversed().some((handler) => handler())
}
