import { z } from '../../base/schema.ts'
import { id, key, storedCopper } from '../fields.ts'
import { openRecord } from '../open-record.ts'
import { propertyParticularsSchema } from '../property/property-particulars.ts'

const propertyFields = ['locationId', 'property', 'status', 'estateTemplateKey', 'estateAttachments'] as const

/** Goods or a property that the DM offers on the market. */
export const listingSchema = openRecord({
  id,
  name: z.string().min(1),
  kind: z.enum(['item', 'property']),
  /** The asking price of one. */
  copper: storedCopper,
  /** Null: it never sells out. */
  quantity: z.int().min(0).nullable(),
  notes: z.string(),
  locationId: id.optional(),
  property: propertyParticularsSchema.optional(),
  /** The template that a bought property is set up with, and further ones attached to it. */
  estateTemplateKey: key.optional(),
  estateAttachments: z.array(key).max(100).optional(),
  status: z.enum(['available', 'reserved', 'withdrawn']).optional(),
}).refine(
  (listing) => listing.kind === 'property' || propertyFields.every((field) => listing[field] === undefined),
  'Property details belong to a property listing.',
)

export type Listing = z.infer<typeof listingSchema>

export function listingStatusLabel({ quantity, status }: Pick<Listing, 'quantity' | 'status'>): string {
  if (quantity === 0) return 'Sold out'
  if (status === 'reserved') return 'Reserved'
  return status === 'withdrawn' ? 'Withdrawn' : 'For sale'
}
