/** A key that tells records apart by an id, which may have any characters. */
export function keyFrom(text: string): string {
  return text
    .slice(0, 80)
    .toLowerCase()
    .replaceAll(/[^a-z0-9._-]/g, '-')
}
