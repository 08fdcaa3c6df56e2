import { createContext } from 'react'

/**
 * Where dialogs and menus of this part of the page are drawn; null for the page itself. A frame that lies over
 * everything names itself here, or what opens inside it would open beneath it.
 */
export const PortalContainerContext = createContext<HTMLElement | null>(null)
