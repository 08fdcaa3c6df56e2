import { keepValue, readValue } from '#platform/device-values.ts'

const proofsKey = 'coinreckon.account.device-proofs.v1'

/** What this device shows so that nobody else's wrong guesses keep its people from signing in. */
export function deviceProofs(): string[] {
  return readValue(proofsKey)?.split(' ') ?? []
}

/** A few people may share a device. */
export function keepDeviceProof(proof: string): void {
  const others = deviceProofs().filter((other) => other !== proof)
  keepValue(proofsKey, [proof, ...others].slice(0, 5).join(' '))
}
