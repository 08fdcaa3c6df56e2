/*
 * Describes the file from which NPCs are imported, together with the goods they bring. The literal
 * format and version turn away other files, and strict objects refuse unknown fields at each
 * level. Fields with a default may be left out and are filled in by parsing, so the parsed
 * document holds more than the file.
 */
import { z } from '../../base/schema.ts'
import { copper, id, image, name, quantity } from '../fields.ts'

/** An item that an imported NPC brings along. */
export const npcInventoryLineSchema = z.strictObject({
  name,
  quantity,
  unitCopper: copper,
  notes: z.string().max(4000),
  category: z.string().max(80).optional(),
  image: image.optional(),
})

export type NpcInventoryLine = z.infer<typeof npcInventoryLineSchema>

/** The file that brings NPCs into a campaign. */
export const npcImportDocumentSchema = z.strictObject({
  format: z.literal('coinreckon.npcs'),
  schemaVersion: z.literal(1),
  npcs: z
    .array(
      z.strictObject({
        name,
        description: z.string().max(4000),
        locationId: id,
        visible: z.boolean().default(true),
        barterAllowed: z.boolean().default(false),
        controllerPurseId: id.nullable().default(null),
        portrait: image.optional(),
        copper: copper.default(0),
        inventory: z.array(npcInventoryLineSchema).max(500).default([]),
      }),
    )
    .min(1)
    .max(100),
})
