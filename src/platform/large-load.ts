import { createListeners } from './listeners.ts'

/** A shared campaign on its way to this device. */
export interface LargeLoadProgress {
  /** The room's code. */
  code: string
  totalBytes: number
  loadedBytes: number
  totalSections: number
  loadedSections: number
  /** Tells one download from the next. */
  startedAt: number
}

interface LargeLoadState {
  loading: LargeLoadProgress | null
  /** The room whose download the user stopped for now. */
  paused: string | null
}

/** Smaller downloads are over before anybody could read about them. */
export const largeLoadThresholdBytes = 300_000

class LargeLoadPausedError extends Error {
  override name = 'LargeLoadPausedError'
  constructor() {
    super('Loading this large campaign is paused. Choose Continue loading to finish it; nothing was changed.')
  }
}

const { subscribe, notify } = createListeners()
let state: LargeLoadState = { loading: null, paused: null }

export const subscribeLargeLoad = subscribe

export function getLargeLoadState(): LargeLoadState {
  return state
}

function change(patch: Partial<LargeLoadState>): void {
  state = { ...state, ...patch }
  notify()
}

export function startLargeLoad(code: string, totalBytes: number, totalSections: number): void {
  change({ loading: { code, totalBytes, loadedBytes: 0, totalSections, loadedSections: 0, startedAt: Date.now() } })
}

export function addLargeLoadProgress(bytes: number, sections: number): void {
  const { loading } = state
  if (!loading) return
  const loadedBytes = Math.min(loading.totalBytes, loading.loadedBytes + bytes)
  const loadedSections = Math.min(loading.totalSections, loading.loadedSections + sections)
  change({ loading: { ...loading, loadedBytes, loadedSections } })
}

export function endLargeLoad(): void {
  if (state.loading) change({ loading: null })
}

/** What is already here stays; the reader stops before it asks for more. */
export function pauseLargeLoad(code: string): void {
  change({ loading: null, paused: code })
}

export function continueLargeLoad(): void {
  if (state.paused !== null) change({ paused: null })
}

export function assertLoadNotPaused(code: string): void {
  if (state.paused === code) throw new LargeLoadPausedError()
}

export function isLargeLoadComplete(progress: LargeLoadProgress): boolean {
  return progress.loadedBytes >= progress.totalBytes && progress.loadedSections >= progress.totalSections
}

/** Never 100 before the end. */
export function largeLoadPercent(loaded: number, total: number, complete: boolean): number {
  if (complete) return 100
  return total > 0 && loaded > 0 ? Math.min(99, Math.floor((loaded * 100) / total)) : 0
}

export function largeLoadPercentText(percent: number): string {
  return `${percent}%/100%`
}

/** What a screen reader says: a new figure for every tenth only. */
export function largeLoadPercentStep(percent: number): number {
  return Math.min(100, Math.floor(percent / 10) * 10)
}
