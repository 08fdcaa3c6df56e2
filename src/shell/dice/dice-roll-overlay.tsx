import { X } from 'lucide-react'
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { must } from '#model/base/refusal.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import './dice.css'
import { diceBoxId } from './dice-box-id.ts'
import { buildDicePlan, rollCaption } from './dice-plan.ts'
import { createDiceShow } from './dice-show.ts'
import { type RollEvent, subscribeRolls } from '#platform/roll-bus.ts'

async function loadRoller(themeId: string) {
  must(!prefersReducedMotion() && !isDrawnByProcessor(), 'Nothing may move here, or there is no graphics card.')
  return (await import('./dice-roller.ts')).createDiceRoller(themeId)
}

/** Without a graphics card, the first throw would hold up every page of the application for seconds. */
function isDrawnByProcessor(): boolean {
  const drawing = document.createElement('canvas').getContext('webgl')
  const { UNMASKED_RENDERER_WEBGL } = drawing?.getExtension('WEBGL_debug_renderer_info') ?? {}
  const card: unknown = UNMASKED_RENDERER_WEBGL && drawing?.getParameter(UNMASKED_RENDERER_WEBGL)
  drawing?.getExtension('WEBGL_lose_context')?.loseContext()
  return /swiftshader|llvmpipe|basic render/i.test(String(card))
}

interface DiceRollOverlayProps {
  enabled: boolean
  colorId: string
  /** Where nothing may move, the result stands there without dice: nobody at the table has it on a device. */
  isForTable?: boolean
}

/** Shows every recorded roll as dice that land on it, and reads its result out; own rolls are also read without dice. */
export function DiceRollOverlay({ enabled, colorId, isForTable = false }: DiceRollOverlayProps) {
  const [show] = useState(() => createDiceShow(loadRoller))
  const shown = useSyncExternalStore(show.subscribe, show.current, () => undefined)
  const [heard, setHeard] = useState({ count: 0, text: '' })

  const onRoll = useEffectEvent((roll: RollEvent, isOwn: boolean) => {
    const plan = enabled ? buildDicePlan(roll) : undefined
    if (!plan && !isOwn) return
    const caption = rollCaption(roll, plan)
    setHeard(({ count }) => ({ count: count + 1, text: caption }))
    if (plan && (isForTable || !prefersReducedMotion())) void show.show(caption, plan, colorId)
  })
  useEffect(() => subscribeRolls((roll, origin) => onRoll(roll, origin === 'own')), [])
  useEffect(() => show.close, [show])

  const isOpen = shown !== undefined
  useEffect(() => {
    if (!isOpen) return undefined
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      // The dice lie on top: the dialog beneath them stays open.
      event.stopPropagation()
      show.close()
    }
    window.addEventListener('keydown', closeOnEscape, { capture: true })
    return () => window.removeEventListener('keydown', closeOnEscape, { capture: true })
  }, [isOpen, show])

  return (
    <>
      <div className="read-aloud" role="status" aria-live="polite">
        {/* A new element each time: the same result twice in a row is read out twice. */}
        <span key={heard.count}>{heard.text}</span>
      </div>
      <div className="dice-layer" data-open={isOpen || undefined}>
        <div id={diceBoxId} data-mismatch={shown?.mismatch || undefined} aria-hidden />
        {shown && (
          // A press here is none beside the dialog beneath, which would close it.
          <div className="dice-caption" data-tone="paper" onPointerDown={(event) => event.stopPropagation()}>
            <span className={shown.settled ? undefined : 'hint'}>{shown.caption}</span>
            <IconButton label="Close dice" onClick={show.close}>
              <X className="ico" aria-hidden />
            </IconButton>
          </div>
        )}
      </div>
    </>
  )
}

/** Whether the user asked the system for less movement. */
function prefersReducedMotion(): boolean {
  try {
    return window.matchMedia('(prefers-reduced-motion: reduce)').matches
  } catch {
    return false
  }
}
