export default {
  detailFailed: '无法读取申请详情，请重试',
}
