import { createContext, useContext } from 'react'
import type { Scene } from '../ambience/scenes.ts'
import './scenery.css'

/** Screens that belong to no scene are somewhere on the road. */
type Drawing = Scene | 'camp'

export const DrawingContext = createContext<Drawing | undefined>(undefined)

/** Files of their own, which the browser fetches when a scene is first shown. Their tones are in `scenery.css`. */
const files = import.meta.glob<string>('./drawings/*.svg', { query: '?no-inline', import: 'default', eager: true })

/** The silhouette that stands on the line under a screen's title. */
export function SceneDrawing() {
  const drawing = useContext(DrawingContext)
  if (!drawing) return null
  return (
    <svg className="submenu-scenery" viewBox="0 0 1200 200" preserveAspectRatio="xMaxYMax slice" aria-hidden>
      <use href={`${files[`./drawings/${drawing}.svg`]}#scene`} />
    </svg>
  )
}
