import { estateImport } from './estate-import.ts'
import { estateMaterial } from './estate-material.ts'

/** How properties are run: what they can do, who works there, what is stored, built and sent. */
export const estateCommands = [estateImport, estateMaterial] as const
