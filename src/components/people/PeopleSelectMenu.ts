import type { FunctionalComponent, VNode } from 'vue'

/** Draws a select's own menu inside a drop-down that has more to show. */
const PeopleSelectMenu: FunctionalComponent<{ node?: VNode }> = ({ node }) => node

PeopleSelectMenu.props = ['node']

export default PeopleSelectMenu
