import { listingEdit } from './listing-edit.ts'
import { propertyDetails, propertyProfile } from './property-edits.ts'

/** Properties that somebody owns, and what the market offers. */
export const propertyCommands = [listingEdit, propertyProfile, propertyDetails] as const
