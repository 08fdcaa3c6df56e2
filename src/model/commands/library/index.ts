import { referencePolicy } from './reference-policy.ts'
import { resourcePackImport } from './resource-pack-import.ts'

/** The campaign's books, and who may look into them. */
export const libraryCommands = [referencePolicy, resourcePackImport] as const
