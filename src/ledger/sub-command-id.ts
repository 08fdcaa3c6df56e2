/** The id of a command that another one gave rise to: the same two texts always give the same. */
export function subCommandId(a: string, b: string): string {
  const lanes = [2_166_136_261, 16_777_619, 1_540_483_477, 668_265_263]
  const text = `${a}|${b}`
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index)
    for (const [lane, value] of lanes.entries())
      lanes[lane] = Math.imul((value ^ unit) + lane, 16_777_619 + 2 * lane) >>> 0
  }
  return `sub-${lanes.map((value) => value.toString(16).padStart(8, '0')).join('')}`
}
