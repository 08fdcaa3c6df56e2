/** Boxes of one colour: "x,y,width,height" for each, in the drawing's own pixels. */
export function Pixels({ fill, at, className }: { fill: string; at: string; className?: string }) {
  const path = at.split(' ').map((box) => {
    const [x, y, width, height] = box.split(',')
    return `M${x} ${y}h${width}v${height}h-${width}z`
  })
  return <path fill={fill} d={path.join('')} className={className} />
}
