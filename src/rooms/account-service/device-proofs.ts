import { anybodysKey, keepValue, readValue, valueKeys } from '#platform/device-values.ts'
import { ownerKey } from '#storage/device/whose.ts'

const proofsKey = anybodysKey('coinreckon.account.device-proofs.v1')

/** What this device shows so that nobody else's wrong guesses keep its people from signing in. */
export function deviceProofs(): string[] {
  return readValue(proofsKey)?.split(' ') ?? []
}

/** Whether an account was ever used on this device: campaigns tell it where that was before there were proofs. */
export function hadAccount(): boolean {
  return deviceProofs().length > 0 || valueKeys(ownerKey('')).length > 0
}

/** A few people may share a device. */
export function keepDeviceProof(proof: string): void {
  const others = deviceProofs().filter((other) => other !== proof)
  keepValue(proofsKey, [proof, ...others].slice(0, 5).join(' '))
}
