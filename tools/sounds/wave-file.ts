/** Samples in a second of every sound. */
export const rate = 22_050

/** A WAV file of samples from -1 to 1. */
export function waveFile(samples: ArrayLike<number>): Buffer {
  const file = Buffer.alloc(44 + 2 * samples.length)
  file.write('RIFF', 0)
  // The bytes after the first eight: 44 - 8, and two for each sample.
  file.writeUInt32LE(36 + 2 * samples.length, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(rate, 24)
  file.writeUInt32LE(rate * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(2 * samples.length, 40)
  for (let index = 0; index < samples.length; index += 1) {
    const level = Math.max(-1, Math.min(1, samples[index] ?? 0))
    // Full level is 32,000, a little below the 32,767 that 16 bits can hold. Louder samples are
    // cut before this, since a number out of range would throw.
    file.writeInt16LE(Math.round(level * 32_000), 44 + 2 * index)
  }
  return file
}
