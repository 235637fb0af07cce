/**
 * Draws the kit's icons as SVG path strings. `ring` and `frame` write the repeated circles and
 * boxes, the constants hold outlines shared between icons, and `ICONS` joins these pieces by name.
 * Every piece begins with an absolute `M`, so pieces can be put one after another in any order. A
 * ring takes two half arcs, because an arc that ends where it starts draws nothing: `ring(12, 12,
 * 9)` starts at 3 12, goes 18 to the right and 18 back.
 */
const ring = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`
/**
 * The corners take 2 from each end of a side, so `w` and `h` need to be at least 4. `frame(3, 4,
 * 18, 16)` starts at 5 4, runs 14 across and 12 down, and returns with -14 and -12.
 */
const frame = (x: number, y: number, w: number, h: number) =>
  `M${x + 2} ${y}h${w - 4}q2 0 2 2v${h - 4}q0 2-2 2h${4 - w}q-2 0-2-2v${4 - h}q0-2 2-2z`

/**
 * Both bins start from this outline, so a change here moves them together.
 */
const BIN = 'M4 7h16M9 7V4h6v3M6 7l1 13h10l1-13'
const PIN = 'M8 4h8M9.5 4v6L6 15h12l-3.5-5V4M12 15v6'
const BELL = 'M5 17h14l-1.5-2.5V10a5.5 5.5 0 0 0-11 0v4.5zM10 20h4'

/** Line drawings on a grid of 24 by 24. */
export const ICONS = {
  at: `${ring(12, 12, 3.5)}M15.5 8.5V13c0 3.5 5.5 3.5 5.5-1a9 9 0 1 0-4 7.5`,
  back: 'M15 5l-7 7 7 7',
  bell: BELL,
  'bell-off': `${BELL}M4 4l16 16`,
  bookmark: 'M6 4h12v17l-6-4.5L6 21z',
  camera: `M3 8h4l2-3h6l2 3h4v11H3z${ring(12, 13, 3)}`,
  campaign: 'M4 9h4l9-4v14l-9-4H4zM8 15l1 5M20 10v4',
  card: `${frame(3, 5, 18, 14)}${ring(9, 10.5, 1.7)}M6 16c1-2.5 5-2.5 6 0M15 10h3M15 13h3`,
  chat: 'M6 4h12q3 0 3 3v7q0 3-3 3h-7l-5 4v-4q-3 0-3-3V7q0-3 3-3zM8 9h8M8 12.5h5',
  check: 'M5 12.5l4.5 4.5L19 7.5',
  checks: 'M2 12.5L6.5 17 16 7.5M12 16l1 1 9-9.5',
  chevron: 'M9 5l7 7-7 7',
  cloud: 'M7 18.5a4.2 4.2 0 0 1-.6-8.35 5.8 5.8 0 0 1 11.3.85A3.8 3.8 0 0 1 17.3 18.5z',
  close: 'M6 6l12 12M18 6L6 18',
  copy: `${frame(8, 8, 12, 12)}M16 5q0-1-2-1H6q-2 0-2 2v8q0 2 1 2`,
  delete: `${BIN}M10 11v5M14 11v5`,
  'delete-all': `${BIN}M10 11.5l4 4M14 11.5l-4 4`,
  download: 'M12 4v11M7 11l5 5 5-5M5 20h14',
  edit: 'M4 20l1-4.5L16.5 4 20 7.5 8.5 19zM14 6.5l3.5 3.5',
  favorite: 'M12 3.5l2.7 5.6 6 .8-4.4 4.3 1.1 6-5.4-2.9-5.4 2.9 1.1-6L3.3 9.9l6-.8z',
  file: 'M6 3h8l5 5v13H6zM14 3v5h5M9.5 13h6M9.5 16.5h6',
  forward: 'M14 5l7 6.5-7 6.5v-4c-5 0-8 1.5-11 5 .5-6 4-10 11-10z',
  image: `${frame(3, 4, 18, 16)}${ring(8.5, 9.5, 1.5)}M3 17l5-4 4 3 4-5 5 5`,
  info: `${ring(12, 12, 9)}M12 11v5.5M12 7.7v.1`,
  location: `M12 21c-4.5-4.5-7-8-7-11a7 7 0 0 1 14 0c0 3-2.5 6.5-7 11z${ring(12, 10, 2.5)}`,
  merge: 'M3 6h3l6 6h9M3 18h3l6-6M17 8l4 4-4 4',
  microphone: 'M9 6a3 3 0 0 1 6 0v5a3 3 0 0 1-6 0zM5.5 11a6.5 6.5 0 0 0 13 0M12 17.5V21',
  more: `${ring(5, 12, 0.8)}${ring(12, 12, 0.8)}${ring(19, 12, 0.8)}`,
  multi: 'M3.5 7l2 2L9 5.5M3.5 16l2 2L9 14.5M13 7.5h8M13 16.5h8',
  pause: 'M9 5v14M15 5v14',
  phone: 'M5 4h4l1.5 4.5L8.5 10c1 2.5 3 4.5 5.5 5.5l1.5-2L20 15v4c-8 2.5-17.5-7-15-15z',
  pin: PIN,
  play: 'M8 5l11 7-11 7z',
  plus: 'M12 5v14M5 12h14',
  quote: 'M10 12H4V6h6v7q0 4-4 5M20 12h-6V6h6v7q0 4-4 5',
  report: 'M5 21V4h14l-3 4.5 3 4.5H5',
  retry: 'M19.5 14a8 8 0 1 1-1-6.5M19.5 3.5V8H15',
  revoke: 'M8 4L4 8l4 4M4 8h10a6 6 0 0 1 0 12H8',
  screenshot: `${ring(6.5, 17.5, 2.7)}${ring(17.5, 17.5, 2.7)}M8.3 15.4L18 3.5M15.7 15.4L6 3.5`,
  search: `${ring(10.5, 10.5, 6.5)}M15.5 15.5L20 20`,
  send: 'M21 3L3 10.5l7.5 3 3 7.5zM21 3L10.5 13.5',
  settings: `M4 7h8M17 7h3M4 17h3M12 17h8${ring(14.5, 7, 2.5)}${ring(9.5, 17, 2.5)}`,
  shield: 'M12 3l8 3v5c0 5-3 8.5-8 10-5-1.5-8-5-8-10V6zM9 12l2 2 4-4',
  smile: `${ring(12, 12, 9)}M8 14c2 3 6 3 8 0M9 9.3v.7M15 9.3v.7`,
  unpin: `${PIN}M4 4l16 16`,
  users: `${ring(9, 8, 3.5)}M2.5 20c.5-7.5 12.5-7.5 13 0M16 4.7a3.5 3.5 0 0 1 0 6.6M18 14.7c2 .8 3.3 2.5 3.5 5.3`,
  video: `${frame(3, 6, 13, 12)}M16 10.5L21 8v8l-5-2.5`,
  voice: 'M7 10q1.5 2 0 4M11 7q4 5 0 10M15 4q6.5 8 0 16',
}

/**
 * Follows the keys above, so a new drawing is a valid name at once and a misspelt one fails type
 * checking.
 */
export type IconName = keyof typeof ICONS
