import { referencePolicy } from './reference-policy.ts'
import { resourcePackImport, resourcePackRemove } from './resource-packs.ts'

/** The campaign's books, and who may look into them. */
export const libraryCommands = [referencePolicy, resourcePackImport, resourcePackRemove] as const
