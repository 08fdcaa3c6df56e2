import { mergeByKeys } from '#model/base/merge-changes.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'

/**
 * What the DM edited, on top of what the provider became meanwhile: who bought a rumour always follows, and so does
 * every offer that wasn't edited.
 */
export const mergeProvider = mergeByKeys<ServiceProvider>({ offers: 'key' })
