/*
 * Draws the backdrop as flat boxes on a grid 256 units wide and high. The sky is a single fixed
 * picture, while clouds, hills, forest and road are strips that can each move by themselves. They
 * are painted from back to front, so a later strip covers what lies under it. The whole scene is
 * hidden from screen readers.
 */
import type { ReactNode } from 'react'
import { Pixels } from './pixels.tsx'

/** One strip of the landscape, drawn twice side by side so that it can pan without end. */
function Layer({ name, children }: { name: string; children: ReactNode }) {
  // The copy starts at 256, half of the 512 units, so a shift by half the width shows the same
  // picture again. That holds only while no box of a strip reaches past 256.
  return (
    <svg className={`dawn-layer ${name}`} viewBox="0 0 512 256" preserveAspectRatio="none" shapeRendering="crispEdges">
      {children}
      <g transform="translate(256)">{children}</g>
    </svg>
  )
}

/**
 * A pine is 33 units wide, so the last one ends at 216 + 33 = 249, before the seam. Trunks end 58
 * below y, at 190 or 204, within the forest floor that starts at 184.
 */
const pines = [4, 47, 88, 131, 174, 216].map((x, index) => ({ x, y: index % 2 === 0 ? 132 : 146 }))

export function OpeningLandscape() {
  return (
    <span className="dawn-landscape" aria-hidden="true">
      <svg viewBox="0 0 256 256" preserveAspectRatio="none" shapeRendering="crispEdges">
        <Pixels fill="#e8d9b8" at="0,0,256,80" />
        <Pixels fill="#efe0c0" at="0,80,256,50" />
        <Pixels fill="#f5e8cf" at="0,130,256,126" />
        <Pixels fill="#fbf3dc" at="192,26,24,36 188,30,32,28 186,34,36,20" />
      </svg>
      <Layer name="clouds">
        <Pixels
          fill="#fffaf0b0"
          at="18,40,52,8 28,32,28,8 10,48,70,6 120,64,44,7 130,58,22,6 196,84,40,6 206,78,18,6"
        />
      </Layer>
      <Layer name="hills">
        <Pixels fill="#b9b58c" at="0,150,256,60 20,140,90,10 36,132,58,8 52,126,26,6 150,142,90,8 160,136,64,6" />
        <Pixels fill="#a8a57c" at="0,164,256,46 120,156,70,8" />
        <Pixels fill="#8f7c66" at="168,122,44,16 164,116,8,22 208,116,8,22 184,112,10,26" />
        <Pixels fill="#a5522f" at="163,112,10,4 207,112,10,4 182,107,14,5 186,103,6,4" />
        <Pixels fill="#f1cf7a" at="188,120,3,4 174,127,2,3 202,127,2,3" />
      </Layer>
      <Layer name="forest">
        <Pixels fill="#6f7f4f" at="0,184,256,40" />
        <Pixels fill="#7f9160" at="0,184,256,3 22,190,12,2 96,193,16,2 180,190,10,2" />
        {pines.map(({ x, y }) => (
          <g key={x} transform={`translate(${x} ${y})`}>
            <Pixels fill="#5b3d24" at="14,42,5,16" />
            <Pixels fill="#35492f" at="13,0,7,8 10,7,13,9 6,15,21,10 3,24,27,10 0,33,33,10" />
            <Pixels fill="#4a6240" at="13,2,2,6 10,10,3,6 7,18,4,6 4,27,5,6 2,36,6,6" />
          </g>
        ))}
      </Layer>
      <Layer name="road">
        <Pixels fill="#a98a5e" at="0,208,256,48" />
        <Pixels fill="#6f7f4f" at="0,204,256,5 14,209,20,2 90,209,34,2 190,209,26,2" />
        <Pixels fill="#8d7049" at="0,226,110,3 130,226,126,3 0,240,60,3 84,240,172,3" />
        <Pixels fill="#c2a578" at="30,217,9,2 120,233,12,2 206,219,10,2 70,249,14,2 170,248,9,2" />
      </Layer>
    </span>
  )
}
