import { isRecord } from '#model/base/is-record.ts'

/*
 * The service's records as they come. Whatever they lack reads as empty.
 */

type Fields = Partial<Record<string, unknown>>

export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
export const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(fieldsOf) : [])

/** What a creature is good at, and what it does in a fight. */
export function creatureAbilities({ traits, actions }: Fields): string {
  return [...listOf(traits), ...listOf(actions)]
    .map(({ name, desc }) => `${textOf(name)}: ${textOf(desc)}`)
    .join('\n\n')
}
