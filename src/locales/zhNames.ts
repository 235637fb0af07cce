export { default as dict } from './zh-CN/dict'
export { default as menu } from './zh-CN/menu'
