import { type ClassValue, clsx } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

const colors =
  'surface raised float field quiet edge body hint line ruled leading gain loss alarm current inherit transparent'.split(
    ' ',
  )

/** The names of styles/theme.css. Left alone, the merger takes every text-… for a colour, our own classes too. */
const merge = extendTailwindMerge({
  override: {
    theme: { color: colors, radius: ['sheet', 'cut', 'round'] },
  },
})

/** Joins class names; of two utilities that contradict each other the later one holds. */
export function classNames(...parts: ClassValue[]): string {
  return merge(clsx(parts))
}
