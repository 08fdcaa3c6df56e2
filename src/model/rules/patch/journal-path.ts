import { z } from '../../base/schema.ts'

/**
 * Where a change of the journal lies: a field of a record, or the record with an id in a list. The journal is one large
 * record; changes that travel by path leave the rest of it alone.
 */
export type JournalStep = string | { id: string }
export type JournalPath = readonly JournalStep[]

const prefix = 'journal:'
const stepText = z.string().min(1).max(200)
const fieldName = stepText.refine((name) => !['__proto__', 'constructor', 'prototype'].includes(name))
const pathSchema = z
  .array(z.union([fieldName, z.strictObject({ id: stepText })]))
  .min(1)
  .max(12)

export function journalChangeId(path: JournalPath): string {
  return prefix + JSON.stringify(path)
}

/** The path that a change's id names, or undefined when it names none. */
export function parseJournalPath(changeId: string): JournalStep[] | undefined {
  if (!changeId.startsWith(prefix)) return undefined
  try {
    const path = pathSchema.safeParse(JSON.parse(changeId.slice(prefix.length)))
    return path.success ? path.data : undefined
  } catch {
    return undefined
  }
}
