import { isRecord } from '../base/is-record.ts'
import { keepingReader, readEntries, type Reader, readingOnce } from '../base/reader.ts'
import { parseOrRefuse } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import { z } from '../base/schema.ts'

/**
 * Reads a big section of the journal by its schema, but part by part, and its lists entry by entry: a token that moves
 * costs the reading of one map, not of the whole world. What doesn't change stays the very same object.
 * It is for closed records (`strictObject`) without rules of their own: others need `recordReader`.
 * `large` names the lists whose entries are so big that each of them is read in this way, too.
 */
export function sectionReader<S extends z.ZodObject>(
  schema: S,
  large: readonly (keyof z.output<S>)[] = [],
): Reader<z.output<S>> {
  const readers = Object.entries<z.ZodType>(schema.shape).map(
    ([name, part]) => [name, partReader(name, part, large.includes(name))] as const,
  )
  const frame = z.strictObject(Object.fromEntries(readers.map(([name]) => [name, z.unknown().optional()])))

  const read = (stored: Partial<Record<string, unknown>>): z.output<S> => {
    parseOrRefuse(frame, stored)
    const result: Record<string, unknown> = {}
    for (const [name, readPart] of readers) {
      const part = readPart(stored[name])
      if (part !== undefined) result[name] = part
    }
    const unchanged = Object.keys(result).every((name) => result[name] === stored[name])
    return (unchanged ? stored : result) as z.output<S>
  }
  const readObject = readingOnce(read)

  return (value) => (isRecord(value) ? readObject(value) : parseOrRefuse(schema, value))
}

/** For sections that were open once: what stands beside the parts of the schema is left out. */
export function withKnownParts({ shape }: z.ZodObject, stored: object): object {
  const isKnown = (part: string) => part in shape
  if (Array.isArray(stored) || Object.keys(stored).every(isKnown)) return stored
  return Object.fromEntries(Object.entries(stored).filter(([part]) => isKnown(part)))
}

function partReader(name: string, part: z.ZodType, isLarge: boolean): Reader<unknown> {
  const readWhole = keepingReader(namedParser(name, part))
  const inner = withoutWrapping(part)
  if (inner instanceof z.ZodObject && !inner.def.checks?.length) {
    const readInner = sectionReader(inner)
    return (value) => (isRecord(value) ? readInner(value) : readWhole(value))
  }
  if (!(inner instanceof z.ZodArray)) return readWhole
  const { element } = inner
  const readEntry =
    isLarge && element instanceof z.ZodObject
      ? sectionReader(element)
      : keepingReader(namedParser(name, element as z.ZodType))
  const checkLength = namedParser(name, inner.clone({ ...inner.def, element: z.unknown() }))
  const readList = remembered((list: readonly unknown[]) => {
    checkLength(list)
    return readEntries(list, readEntry)
  })
  return (value) => (Array.isArray(value) ? readList(value) : readWhole(value))
}

/** Parses a part so that a fault's sentence names it, as that of the whole section would. */
function namedParser(name: string, schema: z.ZodType): Reader<unknown> {
  const frame = z.object({ [name]: schema })
  return (value) => parseOrRefuse(frame, { [name]: value })[name]
}

function withoutWrapping(part: z.ZodType): z.ZodType {
  return part instanceof z.ZodOptional || part instanceof z.ZodDefault
    ? withoutWrapping(part.unwrap() as z.ZodType)
    : part
}
