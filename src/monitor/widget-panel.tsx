export function OwnerWidgetPanel(_props: { name: string; email: string }): null {
  return null
}
