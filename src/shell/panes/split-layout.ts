import { anybodysKey, keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { windowUser } from '#storage/device/whose.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { isPreviewing, isPreviewRoute } from '#storage/state/preview.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { homePath, readAppUrl } from '../links/app-paths.ts'
import { normalizeBesideHref, paneKey } from './pane-paths.ts'

/** How this device last had its two panes. Whether there are two now, the address tells. */
export interface SplitLayout {
  open: boolean
  /** What the right pane showed last. */
  beside: string
  /** The left pane's part of the width. */
  ratio: number
  /** The latest screens first, each once. */
  recent: readonly string[]
  /** Who looked at them, and where: whoever is next on the device begins without, and no other campaign has what they show. */
  by: string
}

export const defaultLayout: SplitLayout = { open: false, beside: '', ratio: 0.5, recent: [], by: '' }

const key = anybodysKey('coinreckon.split-view.v1')

export const layoutOwner = () => [windowUser(), isGuestSession() ? roomLink().code : getActiveCampaign().db].join(' ')

const mostRecent = 6

function isPath(value: unknown): value is string {
  return typeof value === 'string' && /^\/(?!\/)/.test(value) && value.length <= 600
}

/** Whatever of a kept layout can't be read has its default. */
export function readSplitLayout(): SplitLayout {
  const user = layoutOwner()
  const kept = (parseValue(readValue(key)) ?? {}) as Partial<Record<keyof SplitLayout, unknown>>
  const { open, ratio, by = user } = kept
  const { beside, recent } = by === user ? kept : {}
  return {
    open: open === true,
    beside: isPath(beside) ? beside : '',
    ratio: typeof ratio === 'number' && ratio > 0 && ratio < 1 ? ratio : defaultLayout.ratio,
    recent: Array.isArray(recent) ? recent.filter(isPath).slice(0, mostRecent) : [],
    by: user,
  }
}

export function saveSplitLayout(layout: SplitLayout): boolean {
  return keepValue(key, JSON.stringify(layout))
}

export function rememberBeside(layout: SplitLayout, path: string): SplitLayout {
  const others = layout.recent.filter((entry) => paneKey(entry) !== paneKey(path))
  return { ...layout, open: true, beside: path, recent: [path, ...others].slice(0, mostRecent) }
}

/** What the right pane begins with: the latest screen that isn't on the left already. */
export function pickBesideDefault({ beside, recent }: SplitLayout, primaryHref: string, dm: boolean): string {
  const known = [beside, ...recent].flatMap((path) => normalizeBesideHref(path, dm) ?? [])
  const isOther = (path: string) =>
    paneKey(path) !== paneKey(primaryHref) && (!isPreviewing() || isPreviewRoute(readAppUrl(path).pathname))
  return [...known, '/market', '/party', homePath].find(isOther) ?? '/library'
}
