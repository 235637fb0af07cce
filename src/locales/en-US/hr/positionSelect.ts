/**
 * Words the position select, where nameGrade shows a position as "Engineer (P5)".
 */
export default {
  placeholder: 'Select a position',
  nameGrade: '{name} ({grade})',
}
