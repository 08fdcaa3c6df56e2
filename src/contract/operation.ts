import { z } from '#model/base/schema.ts'

/**
 * What a page may ask of the server: one line in a table of operations says what goes in and what comes out. The server
 * reads by that schema before it answers, and both sides take their types from it. Pages need nothing but the types:
 * `import type` keeps the schemas' code out of their scripts.
 */
export interface Operation<Schema extends z.ZodType = z.ZodType, Out = unknown> {
  input: Schema
  /** The most bytes it may carry, refused before anything is read. */
  bodyLimit: number
  /** For a question that changes nothing and tells no secret: it stands in the address, where others are posted. */
  method?: 'GET'
  /** Never called: it holds the type of the answer. */
  output?: () => Out
}

export type Operations = Readonly<Record<string, Operation>>

/** What a page sends. */
export type InputOf<Asked extends Operation> = z.input<Asked['input']>
/** What the server is given of it. */
export type ParsedInputOf<Asked extends Operation> = z.output<Asked['input']>
export type AnswerOf<Asked extends Operation> = ReturnType<NonNullable<Asked['output']>>

/** An operation that is given something: `takes(schema).answers<Campaign>()`. */
export function takes<Schema extends z.ZodType>(input: Schema, bodyLimit = 1_000_000) {
  return { answers: <Out>(): Operation<Schema, Out> => ({ input, bodyLimit }) }
}

/** The same for what is asked in the address. */
export function reads<Schema extends z.ZodType>(input: Schema) {
  return { answers: <Out>() => ({ ...takes(input).answers<Out>(), method: 'GET' as const }) }
}

/** An operation that needs to know nothing. */
export const answers = takes(z.object({})).answers
