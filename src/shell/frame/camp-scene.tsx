/*
 * Draws a decorative camp as one inline SVG, and nothing at all unless the preferences both turn
 * fantasy backgrounds on and match a fantasy theme. Fixed paths make the ground, and the trees
 * come from one helper that scales a single outline by height.
 */
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { matchFantasyTheme } from '#platform/preferences/theme-presets.ts'

/** A camp at the edge of a wood, standing on the line under a title. Only the two looks with scenery show it. */
export function CampScene() {
  const { prefs } = usePreferences()
  // Both conditions must hold: a matching theme with backgrounds switched off still gives no
  // scene.
  if (!prefs.fantasyBackgrounds || !matchFantasyTheme(prefs)) return null
  return (
    <svg className="scene" viewBox="0 0 1200 140" preserveAspectRatio="xMaxYMax slice" aria-hidden>
      <circle className="orb" cx="724" cy="98" r="26" />
      <path className="far" d="M0 140v-14c120-26 260-30 400-12s240 2 380-20 260-22 420 6v40z" />
      <g className="mid">
        {[640, 662, 686, 762, 784, 808, 976, 1000, 1028, 1054, 1082, 1108, 1136, 1164, 1190].map((x, index) => (
          <Fir key={x} x={x} height={38 + ((index * 7) % 22)} />
        ))}
      </g>
      <path className="near" d="M560 140c140-10 420-12 640-4v4zM830 140l32.8-48h3l45.2 48zM930 140l26-36h3l36 36z" />
      <g className="near">
        <Fir x={1120} height={40} />
        <Fir x={1150} height={48} />
        <Fir x={1184} height={42} />
      </g>
      <path className="lit" d="M863 139l1-32 14 32z" opacity=".55" />
      <path className="lit" d="M912 114c1 6 7 8 7 14a7 7 0 0 1-14 0c0-4 3-5 3-8 2 1 3 2 3 4 1-3 1-6 1-10z" />
    </svg>
  )
}

/**
 * The outline starts at the tip, steps down the right side, crosses the foot and climbs back on
 * the left.
 */
function Fir({ x, height }: { x: number; height: number }) {
  // With height 40 a part is 4: the tip lies at y 100, the foot is 21.6 wide. Height must be
  // positive, since the path writes some minus signs itself.
  const part = height / 10
  return (
    <path
      d={`M${x} ${140 - height}l${part * 1.4} ${part * 3.4}h${-part * 0.5}l${part * 1.1} ${part * 2.7}h${-part * 0.5}l${part * 1.2} ${part * 3}h${-part * 5.4}l${part * 1.2}-${part * 3}h${-part * 0.5}l${part * 1.1}-${part * 2.7}h${-part * 0.5}z`}
    />
  )
}
