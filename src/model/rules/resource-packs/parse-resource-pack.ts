/*
 * Turns a file's text into a checked pack, going from size to JSON, format, version and schema, so
 * that the first step to fail decides what the user reads.
 */
import { isRecord } from '../../base/is-record.ts'
import { utf8Length } from '../../base/text.ts'
import { assertKnownVersion } from '../../base/known-version.ts'
import { must, refuse } from '../../base/refusal.ts'
import { whereFileBelongs } from '../../base/own-file.ts'
import { parseWrittenJson } from '../../base/written-json.ts'
import { type ResourcePack, resourcePackSchema } from '../../records/library/resource-pack.ts'

const mostBytes = 1_500_000
const mostFaults = 8

/** Reads a pack's file; what is wrong with it is told entry by entry. */
export function parseResourcePack(text: string): ResourcePack {
  // UTF-8 never takes fewer bytes than the text has UTF-16 units, so an overlong text is refused
  // before its bytes are counted.
  must(
    text.length <= mostBytes && utf8Length(text) <= mostBytes,
    'Import a resource pack up to 1.5 MB. Keep larger books split into separate packs.',
  )
  const value = parseWrittenJson(text)
  const isPack = isRecord(value) && value['format'] === 'coinreckon.resource-pack'
  const elsewhere = isPack ? '' : whereFileBelongs(value)
  // Its version is none of a pack's.
  must(!elsewhere, `This is no resource pack.${elsewhere}`)
  // Comes before the schema, whose faults would hide that the version is the trouble.
  assertKnownVersion(value, 1)
  const result = resourcePackSchema.safeParse(value)
  if (result.success) return result.data
  // At most eight faults are told, one to a line, each led by its path, such as `entries.0.name`.
  const faults = result.error.issues.slice(0, mostFaults)
  return refuse(faults.map(({ path, message }) => `${path.join('.')}: ${message}`).join('\n'))
}
