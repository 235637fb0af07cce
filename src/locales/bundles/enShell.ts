/** The tables that signing in and the frame need. */
export default import.meta.glob<object>('../en-US/{common,components,layout,login,print,route}.ts', {
  eager: true,
  import: 'default',
})
