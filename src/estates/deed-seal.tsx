/*
 * Draws a round seal with a scalloped rim around the deed emblem. The rim is one path string,
 * built once when the module loads and shared by every seal.
 */
import { clsx } from 'clsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import './deed-seal.css'

const teeth = 36
const round = (value: number) => Math.round(value * 10) / 10
/**
 * Each arc ends 10° further round a circle of radius 31. Index 9 gives the point 32 63, and index
 * 36 is back at the start, 63 32.
 */
const tooth = (index: number) => {
  const angle = (index / teeth) * 2 * Math.PI
  return `A2.9 2.9 0 0 1 ${round(32 + 31 * Math.cos(angle))} ${round(32 + 31 * Math.sin(angle))}`
}
const rim = `M63 32${Array.from({ length: teeth }, (_, index) => tooth(index + 1)).join('')}z`

interface DeedSealProps {
  /** Nobody has signed yet: only its place is marked. */
  isOpen?: boolean
  small?: boolean
}

/** The wax seal on a deed. */
export function DeedSeal({ isOpen = false, small = false }: DeedSealProps) {
  return (
    <span aria-hidden className={clsx('seal', isOpen && 'seal--open', small && 'size-10')}>
      <svg viewBox="0 0 64 64">
        <path className="seal-face" d={rim} />
        <circle className="seal-ring" cx="32" cy="32" r="24.5" />
      </svg>
      <NavigationEmblem icon="Deed" size={small ? 22 : 36} />
    </span>
  )
}
