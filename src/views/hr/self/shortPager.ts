import { pagerItem } from '@/composables/pagerItem'

/** Cuts a list that came whole into pages of ten. */
export const shortPager = {
  pageSize: 10,
  showSizeChanger: false,
  hideOnSinglePage: true,
  itemRender: pagerItem,
}
