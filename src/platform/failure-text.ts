import { recordClientError } from './error-log.ts'

/**
 * What went wrong, as the user reads it. This program's own errors are written as sentences. What a browser throws is
 * not: its text goes to the error log, and `fallback` tells what failed.
 */
export function failureText(error: unknown, fallback: string): string {
  if (!(error instanceof Error && error.message)) return fallback
  const { name, message, stack } = error
  if (name === 'TypeError' && connectionFault.test(message)) return noConnection
  if (!(error instanceof DOMException) && !builtIn.test(name)) return message
  recordClientError({ message: `${name}: ${message}`, stack, source: 'error' })
  return fallback
}

/** How browsers tell that the network gave no answer, or not all parts of the application. */
const connectionFault =
  /^(?:Failed to fetch|NetworkError when|Load failed|error loading dynamically|Importing a module)/

const noConnection = 'There is no connection. Check it, then reload the page or try again.'

/** A schema's error is a list of faults, for programs to read. */
const builtIn = /^(?:Range|Reference|Syntax|Type|URI|Zod)Error$/
