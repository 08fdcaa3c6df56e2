import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tokenFootprint } from '#model/records/world/token-size.ts'
import { findById } from '#model/base/index-of-id.ts'
import { remembered } from '#model/base/remembered.ts'
import { type TokenBox, tokenBox, tokenSizeLabels } from '#model/rules/maps/tokens.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { TurnStatus } from '../tools/scene-tool.ts'
import type { Size } from '../camera/camera.ts'

interface PixelBox extends Size {
  left: number
  top: number
}

/** Where a box of squares lies on a picture of this size. */
export function pixelBox(grid: MapGrid, { left, top, size }: TokenBox, picture: Size): PixelBox {
  const [across, down] = [(grid.width * picture.width) / grid.columns, (grid.height * picture.height) / grid.rows]
  return {
    left: grid.x * picture.width + left * across,
    top: grid.y * picture.height + top * down,
    width: size * across,
    height: size * down,
  }
}

/** The disc leaves a margin in its box, yet it never gets too small to be seen. */
export function discSize({ width, height }: Size, token: MapToken): number {
  const isTiny = tokenFootprint(token) < 1
  const room = Math.min(width, height)
  return Math.max(isTiny ? 16 : 28, room - 2 * room * (isTiny ? 0.05 : 0.09))
}

export function letterSize(disc: number): number {
  return Math.max(10, Math.round(disc * 0.36))
}

/** "W2" for "Wolf 2", and "WR2" for "Wolf rider 2": from far away it is all that tells them apart. */
export function tokenInitial({ label, sizeClass }: { label: string; sizeClass?: MapToken['sizeClass'] }): string {
  const [, kind = label, number = ''] = /^(.+) (\d{1,2})$/.exec(label.trim()) ?? []
  const letters = wordsOf(kind).map((word) => (/[\p{L}\p{N}]/u.exec(word) ?? Array.from(word))[0])
  const text = letters.slice(0, number ? 2 : 1).join('') || '?'
  return (sizeClass === 'tiny' || sizeClass === 'small' ? text.toLowerCase() : text.toUpperCase()) + number
}

export function isPlayedBy({ kind, entityId = '' }: MapToken, { role, purseIds }: Seat): boolean {
  return role === 'player' && kind === 'character' && purseIds.includes(entityId)
}

interface NameOptions {
  seat: Seat
  isSelected: boolean
  isMoving: boolean
  isCombat: boolean
}

/** The name at a token; empty where it shows none. */
export function shownName(token: MapToken, { seat, isSelected, isMoving, isCombat }: NameOptions): string {
  const { label, style } = token
  if (style?.labels === 'never' || (style?.labels === 'selected' && !isSelected)) return ''
  if (seat.role === 'dm') return isMoving ? `${label} · ${sizeText(token)} (moving)` : label
  if (!isPlayedBy(token, seat)) return label
  return isCombat ? 'You' : `${label} (you)`
}

function sizeText(token: MapToken): string {
  const { footprint, sizeClass = 'medium' } = token
  const name = footprint === undefined ? tokenSizeLabels[sizeClass] : 'Custom'
  const squares = tokenFootprint(token)
  return squares > 1 ? `${name} ${squares}×${squares}` : name
}

const hair = 0.01

/** Tokens with another one right below them: their names stand above. */
export const namedAbove = remembered((tokens: readonly MapToken[]): ReadonlySet<string> => {
  const boxes = tokens.map((token) => ({ id: token.id, ...tokenBox(token) }))
  const isUnder = (upper: TokenBox, lower: TokenBox) =>
    Math.abs(lower.top - upper.top - upper.size) <= hair &&
    Math.min(upper.left + upper.size, lower.left + lower.size) - Math.max(upper.left, lower.left) > hair
  return new Set(boxes.filter((upper) => boxes.some((lower) => isUnder(upper, lower))).map(({ id }) => id))
})

/** Tokens that touch another one, also across a corner: their names have no more room than they themselves. */
export const crowdedTokens = remembered((tokens: readonly MapToken[]): ReadonlySet<string> => {
  const boxes = tokens.map((token) => ({ id: token.id, ...tokenBox(token) }))
  const isTouched = (one: TokenBox & { id: string }) =>
    boxes.some(
      ({ id, left, top, size }) =>
        id !== one.id &&
        Math.max(left, one.left) - Math.min(left + size, one.left + one.size) <= hair &&
        Math.max(top, one.top) - Math.min(top + size, one.top + one.size) <= hair,
    )
  return new Set(boxes.filter(isTouched).map(({ id }) => id))
})

const wordsOf = (label: string) => label.split(' ').filter(Boolean)

/** By token, the word with which its name becomes another than the others': the "2" of "Wolf 2", beside a "Wolf 1". */
export const tellingWords = remembered((tokens: readonly MapToken[]): ReadonlyMap<string, number> => {
  const beginnings = (label: string) => wordsOf(label).map((_, at, words) => words.slice(0, at + 1).join(' '))
  const counts = new Map<string, number>()
  for (const { label } of tokens) for (const text of beginnings(label)) counts.set(text, (counts.get(text) ?? 0) + 1)
  return new Map(
    tokens.map(({ id, label }) => [id, beginnings(label).filter((text) => (counts.get(text) ?? 0) > 1).length]),
  )
})

/** A name in three parts: only the middle one has to be read. */
export function nameParts(name: string, label: string, telling: number): readonly [string, string, string] {
  const words = wordsOf(name)
  if (telling === 0 || !name.startsWith(label)) return ['', name, '']
  return [words.slice(0, telling).join(' '), words[telling] ?? '', words.slice(telling + 1).join(' ')]
}

/** Tokens on the very same squares lie like a fan of cards, so that each can be seen and taken. */
export const pilesOf = remembered((tokens: readonly MapToken[]): ReadonlyMap<string, number> => {
  const heights = new Map<string, number>()
  return new Map(
    tokens.map((token) => {
      const { left, top, size } = tokenBox(token)
      const place = `${left} ${top} ${size}`
      const height = heights.get(place) ?? 0
      heights.set(place, height + 1)
      return [token.id, height]
    }),
  )
})

/** A square, as people count. */
export const squareName = ({ column, row }: Pick<MapToken, 'column' | 'row'>) => `column ${column + 1}, row ${row + 1}`

/** "The Tallow King", "Bram’s wolf" and "Osk the lich" need no other article. */
const hasArticle = /^an?\b|\bthe\b|['’]s\b/i

/** Who acts: "The guard is acting", "Nobody is acting yet". */
export function actingPhrase({ acting, waiting }: Pick<TurnStatus, 'acting' | 'waiting'>, tokens: readonly MapToken[]) {
  if (waiting) return 'Nobody is acting yet'
  if (!acting) return 'Another combatant is acting'
  const token = findById(tokens, acting.tokenId)
  const name =
    token && token.kind !== 'character' && !hasArticle.test(acting.label) ? `the ${acting.label}` : acting.label
  return `${name.charAt(0).toUpperCase()}${name.slice(1)} is acting`
}
