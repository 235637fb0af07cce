/*
 * Picks a line of text that stands for a favourite, by its content type. The name is gathered from
 * the content first and the favourite itself second; where no field has text, a fixed label for
 * the type goes through `t`.
 */
import { textOf, type PlainObject } from '../../engine/values'
import { contentTypeName } from '../presentation/content'
import { readableName } from '../presentation/files'
import { untranslated, type Translate } from '../presentation/wording'
import { contentObject } from '../services/content'
import { firstFilled } from '../services/firstFilled'

/** One line about a favourite; `t` gets only the kit's own words. */
export function favoriteContentText(favorite: PlainObject, t: Translate = untranslated): string {
  const content = contentObject(favorite.content)
  const name = readableName(
    firstFilled(
      content.name,
      content.fileName,
      content.originalName,
      favorite.name,
      favorite.fileName,
      favorite.title,
    ),
  )
  switch (contentTypeName(favorite.contentType ?? favorite.type)) {
    case 'txt':
      return firstFilled(content.text, content.title, name) || t('文字消息')
    case 'voice': {
      // A duration that is not a number above 0 leaves the plain label; 2.6 is shown as 3 seconds.
      const seconds = Number(textOf(content.duration ?? content.voiceDuration ?? favorite.duration))
      return name || t(seconds > 0 ? `语音消息（${Math.round(seconds)}秒）` : '语音消息')
    }
    case 'img':
      return name || t('图片消息')
    case 'video':
      return name || t('视频消息')
    case 'file':
      return name || t('文件消息')
    case 'x.vemla.card':
      return firstFilled(content.remark, content.nickname, content.nickName, name) || t('联系人名片')
    // A place is known by its name first; for the types with a text of their own the name comes
    // last.
    case 'loc':
      return firstFilled(name, content.address) || t('位置消息')
    case 'forward':
      return firstFilled(content.title, content.text, name) || t('聊天记录')
    default:
      return firstFilled(content.text, content.title, name) || t('[收藏]')
  }
}
