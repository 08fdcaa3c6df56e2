import { isDeepStrictEqual } from 'node:util'

/**
 * Whether a record with a revision is kept already as it is sent. That is no conflict: the same request came before, and
 * its answer was lost on the way.
 */
export function isRepeat<Sent extends { revision: number }>({ revision, ...sent }: Sent, kept: Sent): boolean {
  const { revision: latest, ...rest } = kept
  return (
    revision < latest &&
    Object.entries(sent).every(([field, value]) => isDeepStrictEqual(value, Reflect.get(rest, field)))
  )
}
