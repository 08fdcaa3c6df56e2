import type { z } from './schema.ts'

/**
 * An action that may not happen. The message is a whole sentence and reaches the user as it stands;
 * every other kind of error is a fault of the program.
 */
export class Refusal extends Error {
  override name = 'Refusal'
}

export function refuse(sentence: string): never {
  throw new Refusal(sentence)
}

/** Refuses for a fault, if there is one. */
export function refuseFor(fault: string | undefined): void {
  if (fault) refuse(fault)
}

/** Refuses with `sentence` unless the condition holds. */
export function must(condition: unknown, sentence: string): asserts condition {
  if (!condition) throw new Refusal(sentence)
}

/** What an action gives, or the sentence that refuses it: one line of a list may have no price, and the others do. */
export function attempt<T extends object>(action: () => T): T | string {
  try {
    return action()
  } catch (error) {
    if (error instanceof Refusal) return error.message
    throw error
  }
}

/** Reads a value by its schema, or refuses with the sentence of its first fault. */
export function parseOrRefuse<S extends z.ZodType>(schema: S, value: unknown): z.output<S> {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  throw new Refusal(result.error.issues[0]?.message ?? 'This record isn’t valid.', { cause: result.error })
}
