/**
 * Position picker texts; `nameGrade` puts the grade in brackets after the name.
 */
export default {
  placeholder: '选择职位',
  nameGrade: '{name}（{grade}）',
}
