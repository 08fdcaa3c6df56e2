/** A record of these parts, without those that are absent. */
export function assembled<T extends object>(names: readonly (keyof T)[], values: readonly unknown[]): T {
  return Object.fromEntries(
    names.flatMap((name, index) => {
      const value = values[index]
      return value === undefined ? [] : [[name, value]]
    }),
  ) as T
}
