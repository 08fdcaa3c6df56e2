const shapes = {
  play: 'M7 4v16l13-8z',
  pause: 'M6 4h4.5v16H6zM13.5 4H18v16h-4.5z',
  next: 'M5 4v16l11-8zM17.5 4H20v16h-2.5z',
  stop: 'M5 5h14v14H5z',
}

/** What is printed on the buttons of players, solid as there. */
export function TransportIcon({ name }: { name: keyof typeof shapes }) {
  return (
    <svg className="ico ico--solid" viewBox="0 0 24 24" aria-hidden>
      <path d={shapes[name]} />
    </svg>
  )
}
