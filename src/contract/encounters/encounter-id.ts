import { sha256Hex } from '../cryptography.ts'

/**
 * The id of an encounter that was created under a given one in an account or a shared campaign. It is never like an id of
 * the device, and nobody can take another place's.
 */
export function encounterIdIn(place: string, given: string): Promise<string> {
  return sha256Hex(`${place} ${given}`)
}

/** What a device's encounter is created under elsewhere. Always the same: brought in again, it is the one that is there. */
export const givenEncounterId = (deviceId: string) => deviceId.replace('local-', '')
