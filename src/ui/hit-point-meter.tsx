import { clamp } from '#model/base/clamp.ts'

/** How many hit points are left; the figures stand beside it. */
export function HitPointMeter({ hp, max }: { hp: number; max: number }) {
  const share = max > 0 ? clamp((hp / max) * 100, 0, 100) : 0
  return (
    <div
      role="meter"
      aria-label="Hit points"
      aria-valuemin={0}
      aria-valuemax={Math.max(1, max)}
      aria-valuenow={clamp(hp, 0, Math.max(0, max))}
      className={share < 34 ? 'meter meter--low' : 'meter'}
    >
      <i style={{ width: `${share}%` }} />
    </div>
  )
}
