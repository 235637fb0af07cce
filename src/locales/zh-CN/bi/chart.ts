/**
 * Names the ways to show a result, three chart types and a plain table.
 */
export default {
  bar: '柱状图',
  line: '折线图',
  pie: '饼图',
  table: '表格',
}
