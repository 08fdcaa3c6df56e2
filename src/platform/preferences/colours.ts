/** Colours as "#rrggbb", and what can be seen of one on another. */

function parseHexColor(color: string): [number, number, number] {
  const digits = color.replace('#', '')
  const channel = (start: number) => {
    const pair = digits.slice(start, start + 2)
    return /^[0-9a-f]{2}$/i.test(pair) ? Number.parseInt(pair, 16) : 0
  }
  return [channel(0), channel(2), channel(4)]
}

/** From 0, black, to 1, white. */
export function relativeLuminance(color: string): number {
  const [red, green, blue] = parseHexColor(color).map((value) => {
    const channel = value / 255
    return channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

export function contrast(a: string, b: string): number {
  const [first, second] = [relativeLuminance(a), relativeLuminance(b)]
  return (Math.max(first, second) + 0.05) / (Math.min(first, second) + 0.05)
}

/** The colour that lies `share` of the way from one to the other. */
export function mixColors(from: string, to: string, share: number): string {
  const target = parseHexColor(to)
  const channels = parseHexColor(from).map((value, index) => value + ((target[index] ?? 0) - value) * share)
  return `#${channels.map((value) => Math.round(value).toString(16).padStart(2, '0')).join('')}`
}

/** Mixes a colour towards black or white, in steps, until it can be read on all of these grounds. */
export function raiseContrast(color: string, grounds: readonly [string, ...string[]], least: number): string {
  const target = relativeLuminance(grounds[0]) > 0.3 ? '#000000' : '#ffffff'
  for (let step = 0; step <= 20; step += 1) {
    const mixed = mixColors(color, target, step / 20)
    if (grounds.every((ground) => contrast(mixed, ground) >= least)) return mixed
  }
  return target
}
