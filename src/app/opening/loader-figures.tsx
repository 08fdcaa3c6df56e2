/*
 * Draws the figures of the loading scene as blocks of flat colour in SVG. The traveller and the
 * rogue share `Walker`, which takes its colours from a `Coat`, and each adds what is its own
 * around it; the rider is a drawing by itself. Within a drawing, what comes later covers what came
 * before, so the order of the elements decides what lies in front. The class names mark the groups
 * that can move separately; no movement is worked out here.
 */
import { Pixels } from './pixels.tsx'

/** What tells the two walkers apart: they share one drawing. */
interface Coat {
  /**
   * For the legs, the back and the sleeve, so that these stand off from the lighter `cloth` of the
   * trunk.
   */
  dark: string
  cloth: string
  /**
   * Used only by `LoaderFigureDetail`, for the thin edges that lie over the cloth.
   */
  light: string
  hair: string
}

const travellerCoat: Coat = { dark: '#1f3f5b', cloth: '#33648c', light: '#5c97b5', hair: '#6b4426' }
const rogueCoat: Coat = { dark: '#33223f', cloth: '#553a68', light: '#7d5a94', hair: '#2c2034' }

/** Somebody who leans into a rope; the figure fills the right half of a drawing of 128 by 72. */
function Walker({ coat, masked = false }: { coat: Coat; masked?: boolean }) {
  // Both strides are in the drawing at the same time, each in a group with its own pair of boots,
  // and the body is drawn over them. The arm comes after head and trunk, and the lights come last.
  // `masked` swaps the eye and mouth for a band across the face.
  return (
    <>
      <g className="stride-one">
        <Pixels fill={coat.dark} at="84,46,8,7 80,52,8,7 76,58,8,7 96,46,7,8 99,53,7,8 101,60,6,6" />
        <Pixels fill="#4a3020" at="71,64,9,4 70,67,9,4 101,66,10,5" />
      </g>
      <g className="stride-two">
        <Pixels fill={coat.dark} at="87,46,8,8 86,53,7,8 84,60,7,6 94,46,8,8 95,53,7,8 93,60,7,6" />
        <Pixels fill="#4a3020" at="82,66,10,5 92,66,10,5" />
      </g>
      <g className="body">
        <Pixels fill={coat.dark} at="86,24,8,22 82,34,8,14 90,20,14,4" />
        <Pixels fill={coat.cloth} at="90,22,16,10 87,30,17,9 85,38,17,10" />
        <Pixels fill="#4a3020" at="85,43,17,3" />
        <Pixels fill="#e0b04c" at="95,43,4,3" />
        <Pixels fill={coat.hair} at="98,6,13,5 96,9,5,12 95,12,3,7" />
        <Pixels fill="#e2b58d" at="101,10,11,11 112,14,2,3 103,21,7,3" />
        {masked ? (
          <Pixels fill="#1d1526" at="101,13,11,4 97,14,4,2" />
        ) : (
          <Pixels fill="#2d2018" at="108,13,2,3 107,18,4,1" />
        )}
        <Pixels fill={coat.dark} at="97,27,6,4 101,29,8,4" />
        <Pixels fill="#e2b58d" at="108,29,5,5" />
        <LoaderFigureDetail light={coat.light} />
      </g>
    </>
  )
}

/** The small lights on clothes and face. */
function LoaderFigureDetail({ light }: { light: string }) {
  // Has to stay the last part of the body, or the clothes and the face would cover these lights.
  return (
    <>
      <Pixels fill={light} at="92,22,11,2 89,30,2,7 87,38,2,4 98,35,4,1 96,40,5,1 98,27,5,1" />
      <Pixels fill="#f3d3ad" at="103,10,6,1 110,11,1,2 108,29,3,1" />
    </>
  )
}

export function TravellerFigure() {
  // Two pixels on the screen for each unit of the drawing, 256 by 144 for 128 by 72. Four numbers
  // make one block: left, top, width and height. The patch `36,50,9,9` thus gets its right seam
  // from `44,50,1,9`, as 36 + 9 - 1 is 44. The rope is drawn after the sack and before the walker,
  // who therefore covers its upper end.
  return (
    <svg width="256" height="144" viewBox="0 0 128 72" shapeRendering="crispEdges" className="hauling">
      <Pixels className="dust" fill="#cdb994" at="2,66,5,3 8,62,4,3 0,61,3,2 12,67,6,4" />
      <g className="sack">
        <Pixels fill="#b07f2a" at="24,27,22,8 28,23,13,5" />
        <Pixels fill="#e0b04c" at="25,28,6,4 33,25,6,4 38,29,7,4 29,24,4,3" />
        <Pixels fill="#f7dd96" at="26,28,2,2 34,25,2,2 40,29,2,2" />
        <Pixels fill="#5b3d24" at="20,34,30,5 16,38,38,8 13,44,43,14 12,50,45,13 14,62,41,6 18,67,33,4" />
        <Pixels fill="#8a6139" at="22,35,25,4 19,39,31,8 16,46,35,12 16,57,34,7 20,63,26,4" />
        <Pixels fill="#a97d4d" at="21,40,10,3 18,46,8,6 19,55,4,5" />
        <Pixels fill="#6f4c2b" at="36,50,9,9" />
        <Pixels fill="#3d2817" at="36,50,9,1 36,58,9,1 44,50,1,9 36,50,1,9" />
      </g>
      <Pixels fill="#d8c08c" at="48,37,8,2 55,35,8,2 62,33,9,2 70,31,9,2 78,29,9,2 86,28,12,2 97,30,13,2" />
      <Walker coat={travellerCoat} />
      <Pixels className="sweat" fill="#a9d3e6" at="116,8,2,3 119,13,2,3 93,5,2,3" />
    </svg>
  )
}

export function RogueFigure() {
  // The view begins at 50, because the walker leaves the left part of the drawing empty. It is 78
  // wide, so it ends at 128 like the traveller's, and 156 pixels keep the same scale of two. The
  // bundle lies behind the walker; the hand with its coin comes last, in front.
  return (
    <svg width="156" height="144" viewBox="50 0 78 72" shapeRendering="crispEdges" className="sneaking">
      <Pixels fill="#33223f" at="74,26,10,6 70,31,12,12 68,42,12,7" />
      <Walker coat={rogueCoat} masked />
      <g className="hand">
        <Pixels fill="#553a68" at="104,32,5,8 107,38,5,6" />
        <Pixels fill="#e2b58d" at="109,43,5,4" />
        <Pixels fill="#e0b04c" at="113,43,5,5" />
        <Pixels fill="#f7dd96" at="113,43,2,2" />
      </g>
    </svg>
  )
}

export function HunterFigure() {
  // The same scale of two as the walkers, 240 by 184 for 120 by 92. The far legs come before the
  // horse's body and the near ones after it, which puts the body between them. Both pairs stand
  // outside the `rider` group, so they can move apart from it.
  return (
    <svg width="240" height="184" viewBox="0 0 120 92" shapeRendering="crispEdges" className="riding">
      <Pixels className="legs far" fill="#4b2f1c" at="36,62,6,16 34,76,6,12 74,62,6,14 78,74,6,14" />
      <g className="rider">
        <Pixels className="tail" fill="#2f1d12" at="14,44,10,4 10,47,8,14 8,58,6,10" />
        <Pixels fill="#7a4d2c" at="22,42,64,20 26,60,56,5 80,30,14,22 88,20,14,16 98,26,14,10 90,15,4,6" />
        <Pixels fill="#94623a" at="26,43,52,4 84,30,5,14 92,21,9,3" />
        <Pixels fill="#2f1d12" at="82,22,6,16 78,30,6,14 86,16,5,8 101,24,2,2 109,30,2,2" />
        <Pixels fill="#9a3044" at="46,40,20,12" />
        <Pixels fill="#3f4d35" at="48,18,14,24 46,36,10,20 60,24,10,5" />
        <Pixels fill="#586c4a" at="50,19,4,20 61,24,8,1" />
        <Pixels fill="#4a3020" at="47,55,9,8 53,60,6,4" />
        <Pixels fill="#e2b58d" at="52,7,10,11 68,24,4,4" />
        <Pixels fill="#5b3d24" at="46,4,20,3 51,0,10,5" />
        <Pixels fill="#2d2018" at="59,10,2,2" />
        <g className="map">
          <Pixels fill="#f7f1e4" at="70,14,14,14" />
          <Pixels fill="#9a3044" at="73,18,2,2 76,20,2,2 79,23,2,2" />
          <Pixels fill="#bd9877" at="70,14,1,14 77,14,1,14 72,16,3,1" />
        </g>
      </g>
      <Pixels className="legs near" fill="#7a4d2c" at="28,62,7,15 26,75,6,13 68,62,7,14 70,74,6,14" />
    </svg>
  )
}
