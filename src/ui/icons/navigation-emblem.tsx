import { FantasyIcon } from './fantasy-icon.tsx'
import type { NavigationIcon } from './navigation-icons.ts'

/** An emblem without its tile, in the colour of the text around it. */
export function NavigationEmblem({ icon, size = 26 }: { icon: NavigationIcon; size?: number }) {
  return <FantasyIcon ui={icon} size={size} className="fantasy-icon--plain" />
}
