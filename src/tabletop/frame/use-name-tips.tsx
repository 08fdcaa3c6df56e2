import { type FocusEvent, type MouseEvent, type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { clamp } from '#model/base/clamp.ts'
import { useMapToolLayout } from './tool-layout.ts'
import { useNamesShown } from './tool-names.ts'

const longPressMs = 500
/** How long the name stays after the finger has left. */
const lingerMs = 1500
/** From the edge of the window. */
const margin = 4

interface Tip {
  text: string
  /** The middle of the tool, along the toolbar. */
  at: number
}

/** The name of a tool beside it: for a mouse over it, for whoever comes by keyboard, and for a finger that stays. */
export function useNameTips() {
  const [tip, setTip] = useState<Tip>()
  const namesShown = useNamesShown()
  const isFlat = useMapToolLayout() === 'phone'
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const press = useRef<'none' | 'short' | 'long'>('none')
  useEffect(() => () => clearTimeout(timer.current), [])

  /** What it opened lies where its name would stand. */
  const pressed = useRef<HTMLElement>(null)
  const hide = () => setTip(undefined)
  const show = (tool: HTMLElement) => {
    const around = tool.closest('.map-rail')?.parentElement
    if (namesShown || !around) return
    const [all, own] = [around.getBoundingClientRect(), tool.getBoundingClientRect()]
    const at = isFlat ? own.left - all.left + own.width / 2 : own.top - all.top + own.height / 2
    setTip({ text: tool.dataset['tip'] ?? '', at })
  }
  const after = (ms: number, act: () => void) => {
    clearTimeout(timer.current)
    timer.current = setTimeout(act, ms)
  }

  const handlers = {
    onFocus: (event: FocusEvent) => {
      const tool = toolAt(event)
      if (tool?.matches(':focus-visible')) show(tool)
    },
    onBlur: hide,
    onScroll: hide,
    onPointerOver: (event: PointerEvent) => {
      const tool = toolAt(event)
      if (tool !== pressed.current) pressed.current = null
      // After a tap, phones tell of a mouse where the finger was, and of none that leaves.
      const isMouse = event.pointerType === 'mouse' && !window.matchMedia('(any-hover: none)').matches
      if (tool && tool !== pressed.current && isMouse) show(tool)
    },
    onPointerOut: (event: PointerEvent) => {
      if (event.pointerType === 'mouse') hide()
    },
    onPointerDown: (event: PointerEvent) => {
      const tool = toolAt(event)
      press.current = 'none'
      if (!tool || event.pointerType === 'mouse') return
      press.current = 'short'
      after(longPressMs, () => {
        press.current = 'long'
        show(tool)
      })
    },
    onPointerUp: () => {
      if (press.current === 'long') after(lingerMs, hide)
      else if (press.current === 'short') clearTimeout(timer.current)
    },
    onPointerCancel: () => {
      clearTimeout(timer.current)
      press.current = 'none'
    },
    /** A finger that stays asks for the name, and for no menu. */
    onContextMenu: (event: MouseEvent) => {
      if (press.current !== 'none') event.preventDefault()
    },
    /** … nor for the tool. */
    onClickCapture: (event: MouseEvent) => {
      if (press.current === 'long') {
        event.preventDefault()
        event.stopPropagation()
      } else {
        pressed.current = toolAt(event)
        hide()
      }
      press.current = 'none'
    },
  }
  return { tip: tip && !namesShown && <NameTip key={tip.text} {...tip} isFlat={isFlat} />, handlers }
}

const toolAt = ({ target }: { target: EventTarget }) =>
  target instanceof Element ? target.closest<HTMLElement>('.map-tool') : null

function NameTip({ text, at, isFlat }: Tip & { isFlat: boolean }): ReactNode {
  const place = (tip: HTMLElement | null) => {
    if (!tip) return
    const [room, half] = [tip.parentElement?.clientWidth ?? 0, tip.offsetWidth / 2 + margin]
    if (isFlat) tip.style.left = `${clamp(at, half, Math.max(half, room - half))}px`
    else tip.style.top = `${at}px`
  }
  return (
    <span ref={place} className="map-tip" aria-hidden>
      {text}
    </span>
  )
}
