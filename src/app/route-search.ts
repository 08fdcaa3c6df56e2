import type { SearchSchemaInput } from '@tanstack/react-router'
import { safeReturnPath } from '#shell/links/app-paths.ts'

/**
 * What each screen's address may carry, rebuilt on every navigation. A dropped parameter stands there as undefined: the
 * router takes one that is missing from the address as it was written.
 */
type Given = Record<string, unknown>

/** Links may leave out whatever a screen has its own value for. */
function reader<Search extends object>(read: (given: Given) => Search) {
  return (search: Partial<Search> & SearchSchemaInput): Search => read(search)
}

function text(value: unknown): string | undefined {
  if (typeof value === 'number') return String(value)
  return typeof value === 'string' ? value : undefined
}

/** A text as it is, or none when it is longer. */
function whole(value: unknown, most: number): string | undefined {
  return typeof value === 'string' && value.length <= most ? value : undefined
}

/** The beginning of a text. */
function cut(value: unknown, most: number): string | undefined {
  return typeof value === 'string' ? value.slice(0, most) : undefined
}

function oneOf<const Choice extends string>(value: unknown, choices: readonly Choice[]): Choice | undefined {
  return choices.find((choice) => choice === value)
}

function isOn(value: unknown): '1' | undefined {
  return value === 1 || value === '1' ? '1' : undefined
}

export const homeSearch = reader(({ view, customize, id }) => ({
  view: oneOf(view, ['sheet', 'overview']) ?? ('home' as const),
  customize: isOn(customize),
  /** Whose sheet a player has open. */
  id: whole(id, 256),
}))

export const partySearch = reader(({ preview, action, section, period, character, placement }) => ({
  preview: isOn(preview),
  action: oneOf(action, ['add', 'give', 'pay', 'split', 'split-party', 'xp']) ?? ('' as const),
  section: oneOf(section, ['funds', 'characters', 'pool', 'fairness']),
  period: whole(period, 150),
  character: whole(character, 150),
  /** Whose placement is open; `anybody` leaves the choice. */
  placement: whole(placement, 150),
}))

export const charactersSearch = reader(({ id }) => ({ id: whole(id, 256) }))
export const marketSearch = reader(({ book, create }) => ({ book: text(book) ?? '', create: isOn(create) }))
export const shopSearch = reader(({ sell, edit }) => ({ sell: whole(sell, 150) || undefined, edit: isOn(edit) }))
export const booksSearch = reader(({ q }) => ({ q: text(q) ?? '' }))
export const librarySearch = reader(({ record }) => ({ record: whole(record, 800) }))

export const communitySearch = reader(({ role, lfg, game, tz, q }) => ({
  role: oneOf(role, ['dm', 'player']),
  lfg: oneOf(lfg, ['players', 'group']),
  game: cut(game, 30),
  tz: cut(tz, 100),
  q: cut(q, 60),
}))

export const mapsSearch = reader(({ map, record, place, plan, quest }) => ({
  map: cut(map, 150),
  record: cut(record, 170),
  place: cut(place, 170),
  plan: cut(plan, 170),
  quest: cut(quest, 150),
}))

export const encountersSearch = reader(({ encounter, resume, review, storage }) => ({
  encounter: whole(encounter, 150),
  resume: isOn(resume),
  review: isOn(review),
  storage: storage === 'personal' ? ('personal' as const) : undefined,
}))

export const featureSearch = reader(({ from, code, npc, exchange, commodity, bank, lesson, quest, hours }) => ({
  from: safeReturnPath(from),
  code: cut(text(code), 24),
  npc: cut(npc, 150),
  exchange: cut(exchange, 150),
  commodity: cut(commodity, 150),
  bank: cut(bank, 150),
  lesson: cut(lesson, 150),
  quest: cut(quest, 150),
  hours: /^(?:[1-9]|1\d|2[0-4])$/.test(text(hours) ?? '') ? text(hours) : undefined,
}))

/**
 * Every search parameter is a text, written to the address as it is: a code such as 1e5 or 007 must not come back as a
 * number.
 */
export function parseSearch(search: string): Record<string, string> {
  return Object.fromEntries(new URLSearchParams(search))
}

/** An empty text says no more than a missing one, and leaves the address short. */
export function stringifySearch(search: Record<string, unknown>): string {
  const given = Object.entries(search).filter(([, value]) => value !== undefined && value !== null && value !== '')
  const text = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
  return text && `?${text}`
}
