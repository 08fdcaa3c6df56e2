import { isRecord } from '../base/is-record.ts'
import { z } from '../base/schema.ts'
import { validateTable } from '../checks/validate-table.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { campaignSchemas } from './for-players.ts'

const campaignSchema = z.looseObject({ ...campaignSchemas, journal: z.looseObject(campaignSchemas) })

/**
 * Reads what a room has of its campaign, as `validateTable` does. Where the server was updated since this page was opened,
 * its records may have fields that closed ones (`strictObject`) refuse here: until the page is loaded anew, people play on
 * without them.
 */
export function validateRoomTable(table: unknown): CampaignTable | null {
  return validateTable(table) ?? validateTable(known(campaignSchema, table))
}

/** A value without the fields that its schema refuses, however deep they lie. */
function known(schema: z.ZodType, value: unknown): unknown {
  if (schema instanceof z.ZodArray)
    return Array.isArray(value) ? value.map((entry) => known(schema.element as z.ZodType, entry)) : value
  if (schema instanceof z.ZodUnion) {
    const readings = schema.options.map((option) => [option as z.ZodType, known(option as z.ZodType, value)] as const)
    return readings.find(([option, reading]) => option.safeParse(reading).success)?.[1] ?? value
  }
  // Optional, nullable, with a default …
  if ('unwrap' in schema) return known((schema as z.ZodOptional).unwrap() as z.ZodType, value)
  if (!isRecord(value) || !(schema instanceof z.ZodObject || schema instanceof z.ZodRecord)) return value
  const isClosed = schema instanceof z.ZodObject && schema.def.catchall instanceof z.ZodNever
  const partOf = (name: string) =>
    (schema instanceof z.ZodRecord ? schema.valueType : schema.shape[name]) as z.ZodType | undefined
  const fields = Object.entries(value).flatMap(([name, field]) => {
    const part = partOf(name)
    if (part) return [[name, known(part, field)]]
    return isClosed ? [] : [[name, field]]
  })
  return Object.fromEntries(fields)
}
