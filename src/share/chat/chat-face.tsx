import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { Person } from '#ui/icons/person.tsx'

interface ChatFaceProps {
  name: string
  portrait?: string | undefined
  isDm: boolean
}

/** Who speaks: the DM wears a crown, everybody else their character's face. */
export function ChatFace({ name, portrait, isDm }: ChatFaceProps) {
  if (!isDm) return <Person name={name} portrait={portrait} />
  return (
    <span aria-hidden className="who chat-dm">
      <NavigationEmblem icon="Dungeon master" size={28} />
    </span>
  )
}
