import type { FormatStrings } from './en'

export const ZH: FormatStrings = {
  format: '格式',
  selection: '所选内容',
  styles: '样式',
  document: '文档',
  page: '页面',

  capitals: '大写',
  capitalsNone: '按输入',
  capitalsAll: '全部大写',
  capitalsSmall: '小型大写',
  letterSpacing: '字符间距',

  lineAtLeast: '最小值',
  lineExactly: '固定值',
  lineHeight: '行高',
  keepNext: '与下段同页',
  keepLines: '段中不分页',
  pageBreakBefore: '从新页开始',

  newStyle: '用所选内容新建样式',
  styleName: '名称',
  makeStyle: '创建样式',
  paragraphCount: '{count} 个段落',
  oneParagraph: '1 个段落',

  numbering: '编号',
  numberFormat: '编号格式',
  startAt: '起始编号',
  numberAt: '编号位置',
  textAt: '文本位置',
  startAgain: '从此处重新开始',
}
