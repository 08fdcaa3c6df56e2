import { Refusal } from '#model/base/refusal.ts'
import { isRecord } from '#model/base/is-record.ts'

/** Where the open rules are read from, and where their text and its licence stand. */
export interface OpenRulesSettings {
  origin: string
  rulesAddress: string
  licenseAddress: string
}

/** Builds and servers may name others; an empty setting counts as not set. */
export function openRulesSettings(given: Readonly<Record<string, unknown>>): OpenRulesSettings {
  const setting = (name: string, otherwise: string) => {
    const { [name]: value } = given
    return typeof value === 'string' && value ? value : otherwise
  }
  return {
    origin: setting('VITE_OPEN_RULES_ORIGIN', 'https://api.open5e.com'),
    rulesAddress: setting('VITE_OPEN_RULES_ADDRESS', 'https://dnd.wizards.com/resources/systems-reference-document'),
    licenseAddress: setting('VITE_OPEN_RULES_LICENSE', 'https://creativecommons.org/licenses/by/4.0/legalcode'),
  }
}

/** Whom a text of the open rules is credited to; its licence asks for that wherever the text goes. */
export function open5eCredit(srd: string, { rulesAddress, licenseAddress }: OpenRulesSettings): string {
  return `${srd} by Wizards of the Coast LLC · CC BY 4.0 · via Open5e · ${rulesAddress} · ${licenseAddress}`
}

const sentences = {
  timeout: 'Open5e is taking too long to respond. Please try again in a moment.',
  busy: 'Open5e is busy. Please try again shortly.',
  unavailable: 'Open5e is unavailable. Try again later.',
  network: 'Could not reach Open5e. Check your connection and try again.',
  invalid: 'Open5e returned an unexpected response. Try again later.',
}

type Reason = keyof typeof sentences

/** Why the open rules can't be read, with the status that a server answers. */
export class Open5eError extends Refusal {
  override name = 'Open5eError'
  readonly reason: Reason
  readonly status: 429 | 503

  constructor(reason: Reason) {
    super(sentences[reason])
    this.reason = reason
    this.status = reason === 'busy' ? 429 : 503
  }
}

/** What to tell of a failure; browsers have words of their own for a line that breaks. */
export function open5eErrorMessage(error: unknown): string {
  if (error instanceof Open5eError) return error.message
  const { name, message } =
    error instanceof Error ? error : { name: '', message: typeof error === 'string' ? error : '' }
  if (isTimeout(name) || /aborted|time ?out|timed ?out/i.test(message)) return sentences.timeout
  if (/failed to fetch|networkerror|load failed|network request failed|fetch failed/i.test(message))
    return sentences.network
  return message || sentences.unavailable
}

const isTimeout = (name: string) => name === 'TimeoutError' || name === 'AbortError'

/** How long nobody asks again for what was read. */
export const open5eFreshMs = 86_400_000
/** How long an old reply is better than none. */
export const open5eCacheLifetimeMs = 7 * open5eFreshMs
const retryDelay = 750
/** Who is told to wait longer than this tries no second time. */
const longestRetryAfter = 3000
/** Less time than this is not enough for an answer. */
const shortestAttempt = 1000
const memoryEntries = 120
const memoryTextLimit = 524_288

interface Reply {
  at: number
  text: string
}

interface ReadOptions {
  /** Whether a reply can be used. */
  accept?: (value: unknown) => boolean
  /** How long all attempts may take together, and each one. */
  budgetMs?: number
  attemptMs?: number
  /** False for replies that the caller keeps. */
  memory?: boolean
  /** Takes work that nobody waits for: an old reply then comes at once and is refreshed behind it. */
  defer?: (work: () => Promise<unknown>) => void
}

/** What a reader knows of the world. */
interface Open5eEnvironment {
  fetch: (address: string, options: RequestInit) => Promise<Response>
  now: () => number
  sleep: (time: number) => Promise<unknown>
}

const world: Open5eEnvironment = {
  fetch: (address, options) => fetch(address, options),
  now: () => Date.now(),
  sleep: (time) => new Promise((resolve) => setTimeout(resolve, time)),
}

export type ReadOpen5e = (address: string, options?: ReadOptions) => Promise<unknown>

/** Whether a reply is a page of a list, as nearly all are. */
export function hasResultsList(
  value: unknown,
): value is { results: readonly unknown[]; count?: unknown; next?: unknown } {
  return isRecord(value) && Array.isArray(value['results'])
}

/** Reads the open rules: each address once at a time, with one retry, and from memory while a reply is fresh. */
export function createOpen5eReader(origin: string, { fetch: send, now, sleep }: Open5eEnvironment = world): ReadOpen5e {
  const kept = new Map<string, Reply>()
  const running = new Map<string, Promise<Reply>>()

  /** The oldest ones make room. */
  function keep(address: string, reply: Reply): void {
    if (reply.text.length > memoryTextLimit) return
    kept.delete(address)
    kept.set(address, reply)
    const [oldest] = kept.keys()
    if (kept.size > memoryEntries && oldest !== undefined) kept.delete(oldest)
  }

  function refresh(address: string, options: ReadOptions): Promise<Reply> {
    const known = running.get(address)
    if (known) return known
    const fetching = fetchWithRetry(address, options)
      .then((reply) => {
        if (options.memory !== false) keep(address, reply)
        return reply
      })
      .finally(() => running.delete(address))
    running.set(address, fetching)
    return fetching
  }

  async function fetchWithRetry(
    address: string,
    { accept = hasResultsList, budgetMs = 25_000, attemptMs = 12_000 }: ReadOptions,
  ): Promise<Reply> {
    const deadline = now() + budgetMs
    const left = () => deadline - now()
    let reason: Reason = 'unavailable'
    for (let attempt = 1; left() >= shortestAttempt; attempt += 1) {
      const outcome = await ask(address, accept, Math.min(attemptMs, left()))
      if ('text' in outcome) return outcome
      reason = outcome.reason
      const { retryAfter } = outcome
      if (attempt === 2 || retryAfter === undefined || left() < retryAfter + shortestAttempt) break
      await sleep(retryAfter)
    }
    throw new Open5eError(reason)
  }

  async function ask(
    address: string,
    accept: (value: unknown) => boolean,
    time: number,
  ): Promise<Reply | { reason: Reason; retryAfter?: number }> {
    try {
      const response = await send(address, {
        headers: { accept: 'application/json' },
        signal: AbortSignal.timeout(time),
      })
      if (response.ok) {
        const text = await response.text()
        return accept(parsed(text)) ? { at: now(), text } : { reason: 'invalid', retryAfter: retryDelay }
      }
      if (response.status !== 429)
        return { reason: 'unavailable', ...(response.status >= 500 && { retryAfter: retryDelay }) }
      const asked = Number(response.headers.get('retry-after')) * 1000
      const wait = Number.isFinite(asked) && asked >= 0 ? asked : retryDelay
      return { reason: 'busy', ...(wait <= longestRetryAfter && { retryAfter: Math.max(wait, retryDelay) }) }
    } catch (error) {
      const isLate = error instanceof Error && isTimeout(error.name)
      return { reason: isLate ? 'timeout' : 'network', retryAfter: retryDelay }
    }
  }

  return async (address, options = {}) => {
    const { protocol, hostname, origin: asked } = new URL(address)
    // On the way to this machine itself, nobody listens in.
    if ((protocol !== 'https:' && hostname !== '127.0.0.1') || asked !== origin)
      throw new Refusal('Only Open5e reference URLs can be read.')
    const known = options.memory === false ? undefined : kept.get(address)
    const age = known ? now() - known.at : Infinity
    if (known && age < open5eFreshMs) return parsed(known.text)
    const isUsable = known && age < open5eCacheLifetimeMs
    if (isUsable && options.defer) {
      options.defer(() => refresh(address, options).catch(() => undefined))
      return parsed(known.text)
    }
    try {
      return parsed((await refresh(address, options)).text)
    } catch (error) {
      if (isUsable) return parsed(known.text)
      throw error
    }
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
