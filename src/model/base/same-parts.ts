/**
 * Whether two values have the same parts throughout; a missing part is as good as one without a value. It stops at what
 * is the same object, and compares megabytes of text without writing them out. Only lists and plain objects have parts.
 * A part that both have may differ where `mayDiffer` says so.
 */
export function sameParts(a: unknown, b: unknown, mayDiffer: MayDiffer = never): boolean {
  if (Object.is(a, b)) return true
  if (!isParted(a) || !isParted(b) || Array.isArray(a) !== Array.isArray(b)) return false
  const names = Object.keys(a)
  return (
    names.every(
      (name) => sameParts(a[name], b[name], mayDiffer) || (mayDiffer(name, a[name]) && mayDiffer(name, b[name])),
    ) && Object.keys(b).every((name) => b[name] === undefined || a[name] !== undefined)
  )
}

type MayDiffer = (name: string, value: unknown) => boolean
const never: MayDiffer = () => false

function isParted(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  return Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype
}
