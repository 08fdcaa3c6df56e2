/*
 * Checks a request to set up a purchased ship or shipyard, then hands the work to
 * setupPurchasedProperty. The property, the template and the attachments are checked in turn
 * against the stored records, and only the last call is given the draft. A refusal at any check
 * therefore comes before that setup has begun.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, key } from '../../records/fields.ts'
import { isRun, isShipTemplate } from '../../rules/estates/properties-awaiting-setup.ts'
import { setupPurchasedProperty } from '../../rules/estates/setup-purchased-property.ts'
import { defineEstateCommand, existingProperty } from './define-estate-command.ts'
import { settingsChanged } from './estate-site.ts'

/** The DM gives a bought ship or shipyard the records that its purchase should have made. */
export const estateShipSetup = defineEstateCommand({
  kind: 'estate-ship-setup',
  schema: z.object({ propertyId: id, templateKey: key, attachments: z.array(key).max(100) }),
  propertyOf: ({ propertyId }) => propertyId,
  describe: () => 'Set up a bought ship',
  run(work, { propertyId, templateKey, attachments }) {
    const property = existingProperty(work, propertyId)
    const { table, stored, draft } = work
    const template = stored.templates.find((candidate) => candidate.key === templateKey)
    must(
      template && isShipTemplate(template),
      'Choose a ship or shipyard template; other templates use property settings.',
    )
    // Setup is for a property that isRun does not yet recognise; one it does is refused with the
    // message for changed settings.
    must(!isRun(table, propertyId), settingsChanged)
    // Each attachment only has to match some stored template key. An empty list passes, and one
    // unknown key refuses the whole setup.
    const isKnown = (attachment: string) => stored.templates.some((candidate) => candidate.key === attachment)
    must(attachments.every(isKnown), 'A property template is missing.')
    setupPurchasedProperty(draft, property, { estateTemplateKey: templateKey, estateAttachments: attachments })
  },
})
