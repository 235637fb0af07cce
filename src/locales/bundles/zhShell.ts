/** The tables that signing in and the frame need. */
export default import.meta.glob<object>('../zh-CN/{common,components,layout,login,print,route}.ts', {
  eager: true,
  import: 'default',
})
