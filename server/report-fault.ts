import { LRUCache } from 'lru-cache'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import { adviceOn } from './fault-sentence.ts'

const longestMessage = 500

/**
 * What was written within the last hour. While a database is away or a disk is full, each question of each device fails in
 * the same way: the log would grow by gigabytes, and on that disk.
 */
const written = new LRUCache<string, true>({ max: 500, ttl: 60 * 60_000 })

/**
 * Writes a fault into the log, once an hour. Only its redacted message and its place in the code: a database's error also
 * carries the row that it refused, with the people in it. Where whoever runs the server can mend it, that matters more than
 * the place.
 */
export function reportFault(what: string, error: unknown): void {
  const { name, message, stack } = error instanceof Error ? error : new Error(String(error))
  const line = `${what}. ${name}: ${redactMonitorText(message.slice(0, longestMessage))}`
  if (written.has(line)) return
  written.set(line, true)
  const advice = adviceOn(error)
  const places = (stack ?? '').split('\n').filter((text) => /^\s+at /.test(text))
  console.error(advice ? `${line}. ${advice}` : [line, ...places].join('\n'))
}
