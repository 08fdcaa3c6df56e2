import { sendInTime } from '#contract/send-in-time.ts'
import { refuse } from '#model/base/refusal.ts'

/**
 * Asks for the files of a large engine before the engine does, which would say little about one that is missing.
 * They are kept on the device once they were used, so a connection is only needed the first time.
 */
export async function loadEngineFiles(
  addresses: readonly string[],
  purpose: string,
  then = 'choose the file again',
): Promise<void> {
  // To the end: only then is the file kept. A line on which nothing comes would hold up whoever chose the file for good.
  const isLoaded = async (address: string) => (await sendInTime(address)).ok
  const loaded = await Promise.all(addresses.map((address) => isLoaded(address).catch(() => false)))
  if (!loaded.every(Boolean))
    refuse(`${purpose} needs a connection the first time on this device. Connect it, then ${then}.`)
}
