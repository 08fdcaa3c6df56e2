import { cutText } from '#model/base/text.ts'
import { randomId } from '#contract/cryptography.ts'
import { anybodysKey, keepValue, parseValue, readValue } from './device-values.ts'

/** One error that nobody handled, as the diagnostics file tells it. */
interface ClientErrorReport {
  id: string
  at: number
  version: string
  message: string
  stack: string
  source: 'error' | 'rejection' | 'note'
  /** The page without what its address carries: that may be an invitation. */
  href: string
  mode: string
  role: string
}

type Surroundings = Pick<ClientErrorReport, 'version' | 'mode' | 'role'>

const key = anybodysKey('velto.reports.v1')
const most = 20
const repeatTime = 5000

let surroundings = (): Surroundings => ({ version: '', mode: 'Local Mode', role: '' })
let isCapturing = false

/** What the device was doing is known to layers further in; they say so at start-up. */
export function describeSurroundings(read: () => Surroundings): void {
  surroundings = read
}

export function readClientErrors(): ClientErrorReport[] {
  const list = parseValue(readValue(key))
  return Array.isArray(list) ? list : []
}

/** Adds to the log; a repetition within a few seconds counts as the same error. A full storage keeps the old log. */
export function recordClientError(error: Pick<ClientErrorReport, 'message' | 'source'> & { stack?: string }) {
  const entry: ClientErrorReport = {
    id: randomId(),
    at: Date.now(),
    ...surroundings(),
    message: cutText(error.message, 500),
    stack: cutText(error.stack ?? '', 4000),
    source: error.source,
    href: globalThis.location ? location.origin + location.pathname : '',
  }
  const log = readClientErrors()
  const [newest] = log
  const since = entry.at - (newest?.at ?? 0)
  if (newest?.message === entry.message && since >= 0 && since < repeatTime) return newest
  keepValue(key, JSON.stringify([entry, ...log].slice(0, most)))
  return entry
}

/** Writes down from now on what the page throws and nobody catches. */
export function installErrorCapture(): void {
  if (typeof window === 'undefined' || isCapturing) return
  isCapturing = true
  window.addEventListener('error', ({ message, error }) => {
    // Browsers say so when they measure something a frame later than it changed: nothing is wrong.
    if (message.startsWith('ResizeObserver loop')) return
    recordClientError({ message: message || 'Script error', stack: stackOf(error), source: 'error' })
  })
  window.addEventListener('unhandledrejection', ({ reason }) => {
    const message = reason instanceof Error ? reason.message : 'Unhandled rejection'
    recordClientError({ message, stack: stackOf(reason), source: 'rejection' })
  })
}

function stackOf(error: unknown): string | undefined {
  return error instanceof Error ? error.stack : undefined
}
