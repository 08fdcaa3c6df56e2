import { utf8Length } from '../../base/text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { type ResourcePack, resourcePackSchema } from '../../records/library/resource-pack.ts'

const mostBytes = 1_500_000
const mostFaults = 8

/** Reads a pack's file; what is wrong with it is told entry by entry. */
export function parseResourcePack(text: string): ResourcePack {
  must(
    text.length <= mostBytes && utf8Length(text) <= mostBytes,
    'Import a resource pack up to 1.5 MB. Keep larger books split into separate packs.',
  )
  const result = resourcePackSchema.safeParse(readJson(text))
  if (result.success) return result.data
  const faults = result.error.issues.slice(0, mostFaults)
  return refuse(faults.map(({ path, message }) => `${path.join('.')}: ${message}`).join('\n'))
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    return refuse(error instanceof Error ? error.message : 'This file is no JSON.')
  }
}
