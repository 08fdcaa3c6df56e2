import { recordClientError } from './error-log.ts'

/** Silence may be a line that is gone or a server that has much to do: only a request that fails at once knows. */
export const noAnswer = 'The server has not answered in time. It may be busy: try again in a moment.'

const unexplained = 'That didn’t work. Try again in a moment.'

/**
 * What went wrong, as the user reads it. This program's own errors are written as sentences. What a browser throws is
 * not: its text goes to the error log, and `fallback` tells what failed. A form can name its own fields with `named`.
 */
export function failureText(error: unknown, fallback = unexplained, named?: (sentence: string) => string): string {
  if (!(error instanceof Error && error.message)) return fallback
  const { name, message, stack } = error
  if (name === 'TypeError' && connectionFault.test(message)) return noConnection
  if (name === 'TimeoutError') return noAnswer
  if (!(error instanceof DOMException) && !builtIn.test(name)) return inWords(named?.(message) ?? message)
  recordClientError({ message: `${name}: ${message}`, stack, source: 'error' })
  return fallback
}

/** How a schema begins a fault: with the path of the field that has it. */
const fieldPath =
  /^"([a-z]\w*(?:\.\w+)*)"(?= (?:is missing|must be|can’t be|needs at least|can have at most|has fields|isn’t valid))/

/** One of a campaign's own lists, or of a form's. */
const fullList = /^"([a-z]+)" can have at most (\d+) entries\.$/

/** Whoever reads it filled in a form, or wrote a list: `"paused.reason"` is a "Reason", `"staff.2.name"` a "Name (entry 3)". */
function inWords(sentence: string): string {
  const [, list, most] = fullList.exec(sentence) ?? []
  if (list) return `There can be at most ${most} ${list === 'npcs' ? 'NPCs' : list}. Remove one first.`
  return sentence.replace(fieldPath, (_, path: string) => {
    const parts = path.split('.')
    const name = parts.findLast((part) => /\D/.test(part)) ?? ''
    const place = parts.findLast((part) => /^\d+$/.test(part))
    const words = name.replaceAll(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)
    const entry = place === undefined ? '' : ` (entry ${Number(place) + 1})`
    return `${words.charAt(0).toUpperCase()}${words.slice(1)}${entry}`
  })
}

/** How browsers tell that the network gave no answer, or not all parts of the application. */
const connectionFault =
  /^(?:Failed to fetch|NetworkError when|Load failed|error loading dynamically|Importing a module)/

const noConnection = 'There is no connection. Check it, then reload the page or try again.'

/** A schema's error is a list of faults, for programs to read. */
const builtIn = /^(?:Range|Reference|Syntax|Type|URI|Zod)Error$/
