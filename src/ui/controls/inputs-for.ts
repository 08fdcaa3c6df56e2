/**
 * Ties inputs to what they edit, each to one field: `<TextField label="Title" {...field('title')} />`, and for a checkbox or
 * a switch `{...tick('isOpen')}`.
 */
export function inputsFor<T extends object>(values: T, change: (fields: Partial<NoInfer<T>>) => void) {
  const changes =
    <Name extends keyof T>(name: Name) =>
    (value: T[Name]) => {
      const fields: Partial<T> = {}
      fields[name] = value
      change(fields)
    }
  return {
    field: <Name extends keyof T>(name: Name) => ({ value: values[name], onChange: changes(name) }),
    tick: <Name extends keyof T>(name: Name) => ({ checked: values[name], onChange: changes(name) }),
  }
}
