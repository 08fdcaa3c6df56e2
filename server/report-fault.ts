import { redactMonitorText } from '#contract/redact-monitor-text.ts'

const longestMessage = 500

/**
 * Writes a fault of ours into the log. Only its redacted message and its place in the code: a database's error also
 * carries the row that it refused, with the people in it.
 */
export function reportFault(what: string, error: unknown): void {
  const { name, message, stack } = error instanceof Error ? error : new Error(String(error))
  const places = (stack ?? '').split('\n').filter((line) => /^\s+at /.test(line))
  console.error([`${what}. ${name}: ${redactMonitorText(message.slice(0, longestMessage))}`, ...places].join('\n'))
}
