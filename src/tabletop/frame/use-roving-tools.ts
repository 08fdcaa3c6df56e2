import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

type Orientation = 'horizontal' | 'vertical'

/** Which of the tools a key leads to, from the one that has the focus; undefined for keys that lead nowhere. */
export function rovingToolIndex(
  count: number,
  index: number,
  key: string,
  orientation: Orientation,
): number | undefined {
  if (count === 0) return undefined
  const [next, previous] = orientation === 'vertical' ? ['ArrowDown', 'ArrowUp'] : ['ArrowRight', 'ArrowLeft']
  const from = Math.max(0, index)
  if (key === 'Home') return 0
  if (key === 'End') return count - 1
  if (key === next) return (from + 1) % count
  return key === previous ? (from - 1 + count) % count : undefined
}

const toolsOf = (toolbar: HTMLElement) => Array.from(toolbar.querySelectorAll<HTMLButtonElement>('.map-tool'))

const canFocus = (tool: HTMLButtonElement) => !tool.disabled && tool.getClientRects().length > 0

/** A toolbar has one tab stop. Tools come and go, so it is looked for after every change. */
export function useRovingTools(orientation: Orientation, openTool: string | undefined) {
  const toolbar: RefObject<HTMLDivElement | null> = useRef(null)
  const last = useRef<string>(undefined)
  const settle = () => {
    const tools = toolbar.current ? toolsOf(toolbar.current) : []
    const open = tools.filter(canFocus)
    const stop =
      open.find((tool) => tool.dataset['tool'] === last.current) ??
      open.find((tool) => tool.getAttribute('aria-pressed') === 'true') ??
      open[0]
    for (const tool of tools) tool.tabIndex = tool === stop ? 0 : -1
  }
  useLayoutEffect(settle)
  // On a phone, the tool whose panel opened may stand out of sight.
  useEffect(() => {
    if (openTool === undefined || !toolbar.current) return
    const tool = toolsOf(toolbar.current).find((candidate) => candidate.dataset['tool'] === openTool)
    tool?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [openTool])
  const walk = (event: KeyboardEvent) => {
    if (!toolbar.current) return
    const open = toolsOf(toolbar.current).filter(canFocus)
    const from = open.findIndex((tool) => tool === event.target)
    const target = open[rovingToolIndex(open.length, from, event.key, orientation) ?? -1]
    if (!target) return
    event.preventDefault()
    event.stopPropagation()
    last.current = target.dataset['tool']
    settle()
    target.focus({ preventScroll: true })
    target.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }
  const note = (event: { target: EventTarget }) => {
    const tool = event.target instanceof Element ? event.target.closest<HTMLElement>('.map-tool') : null
    if (!tool) return
    last.current = tool.dataset['tool']
    settle()
  }
  return { toolbar, walk, note }
}
