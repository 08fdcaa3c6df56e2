import { z } from '../../base/schema.ts'

/** What the DM lets a player change on a sheet, field by field; a field without an entry follows the general rule. */
export const sheetPermissionsSchema = z.record(z.string(), z.boolean())

export type SheetPermissions = z.infer<typeof sheetPermissionsSchema>
