/**
 * Words the matching of Excel columns to the import template by AI. Users are asked to check the
 * result: ignored columns aren't imported, and required fields need a column.
 */
export default {
  importMap: {
    button: 'AI 匹配列',
    tip: '请核对匹配结果。「忽略」的列不会导入，带 * 的字段必须有对应的列。',
    mismatch: '文件的列名与导入模板不一致，可以让 AI 匹配后再导入。',
    mapping: 'AI 正在匹配列…',
    excelColumn: 'Excel 列',
    templateField: '导入为',
    samples: '示例数据',
    ignore: '忽略',
    duplicateField: '「{field}」只能对应一列',
    missing: '还有必填字段没有对应的列：{fields}',
    apply: '应用',
    applied: '已按匹配结果读取数据',
  },
}
