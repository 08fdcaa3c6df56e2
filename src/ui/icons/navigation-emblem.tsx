import { Emblem } from './emblem.tsx'
import { type NavigationIcon, navigationIcons } from './navigation-icons.ts'

/** An emblem without its tile, in the colour of the text around it. */
export function NavigationEmblem({ icon, size = 26 }: { icon: NavigationIcon; size?: number }) {
  return <Emblem icon={`${navigationIcons[icon]}.svg`} size={size} className="fantasy-icon--plain" />
}
