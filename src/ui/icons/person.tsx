import { type CSSProperties, useState } from 'react'
import { clsx } from 'clsx'
import { UserRound } from 'lucide-react'
import { iconFolder } from './navigation-icons.ts'
import { personEmblems } from './person-emblems.ts'

const coats = ['#7a3b2e', '#49613f', '#65476d', '#7d5d20', '#3c586b', '#70513c', '#4b5560', '#3f6159']

/** Chosen in place of a portrait: the face and the coat that everybody has. */
export const defaultPortrait = '/art/portrait-default.webp'

interface PersonProps {
  name: string
  portrait?: string | undefined
  small?: boolean
}

/**
 * Somebody's portrait. Who has none gets a face and a coat that stay the same everywhere; nobody has a name, and no face
 * either.
 */
export function Person({ name, portrait, small = false }: PersonProps) {
  const className = clsx('who', small && 'who--small')
  const [missing, setMissing] = useState<string>()
  if (portrait && portrait !== defaultPortrait && portrait !== missing)
    return <img src={portrait} alt="" className={className} onError={() => setMissing(portrait)} />
  if (!name)
    return (
      <span aria-hidden className={clsx(className, 'who--nobody')}>
        <UserRound className="ico" />
      </span>
    )
  const mask = `url("${iconFolder}${ownOf(personEmblems, name)}.svg")`
  return (
    <span aria-hidden className={className} style={coatOf(name)}>
      <span className="fantasy-icon-glyph" style={{ maskImage: mask, WebkitMaskImage: mask }} />
    </span>
  )
}

/** Somebody who is no character, such as a player: the first letter of the name on their coat. */
export function Initial({ name, className }: { name: string; className?: string }) {
  return (
    <span aria-hidden className={clsx('who who--letter', className)} style={coatOf(name)}>
      {Array.from(name)[0]?.toUpperCase()}
    </span>
  )
}

/** The same choice for the same name, wherever it stands. */
function ownOf<Choice>(choices: readonly Choice[], name: string): Choice | undefined {
  const sum = Array.from(name).reduce((total, letter) => (total * 31 + (letter.codePointAt(0) ?? 0)) % 9973, 7)
  return choices[sum % choices.length]
}

function coatOf(name: string): CSSProperties {
  return { '--coat': ownOf(coats, name) } as CSSProperties
}
