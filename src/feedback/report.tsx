import { openPage } from '../app/shell/open';
import { CategoryFormPage, type FormCategory } from './category_form';
import type { CategoryFormTexts } from './category_form_state';

/** What is reported. */
interface Reported {
  kind: 'post' | 'comment' | 'user';
  id: string | number;
}

const TEXTS: CategoryFormTexts = {
  title: '举报',
  heading: '维护社区秩序',
  subtitle: '您的举报将帮助我们净化社区环境',
  categoryTitle: '举报类型',
  contentTitle: '举报内容',
  contentPlaceholder: '请详细描述举报内容...\n\n例如：具体的不当行为、发生时间、相关证据等',
  imageTitle: '上传证据',
  imageNote: '最多上传3张图片，支持截图或相关证据材料',
  addImage: '添加证据',
  submit: '提交举报',
  missingCategory: '请选择举报类型',
  missingContent: '请填写举报内容',
  successMessage: '举报已提交，我们将尽快处理！',
};

const CATEGORIES: FormCategory[] = [
  {
    name: '恶意骚扰',
    description: '发送不适当内容、进行言语攻击或持续骚扰他人等行为。',
    icon: 'chat',
    color: '#ff5252',
  },
  {
    name: '违法内容',
    description: '发布违法违规内容，包括但不限于涉黄、暴力、政治敏感等内容。',
    icon: 'warning',
    color: '#ff9800',
  },
  {
    name: '虚假信息',
    description: '散布谣言、虚假信息或误导性内容，影响他人判断。',
    icon: 'info',
    color: '#ff6f00',
  },
  {
    name: '欺诈骗钱',
    description: '进行诈骗、非法集资或其他金钱相关的违法行为。',
    icon: 'shield',
    color: '#e91e63',
  },
  {
    name: '侵权行为',
    description: '未经授权使用他人作品、侵犯知识产权或侵犯他人隐私等行为。',
    icon: 'copy',
    color: '#673ab7',
  },
  {
    name: '其他',
    description: '其他未列出的不当行为或违规内容，请详细描述具体情况。',
    icon: 'more',
    color: '#9c27b0',
  },
];

/** Opens the form that reports misconduct to the operator. */
export const openReport = ({ kind, id }: Reported) =>
  openPage(
    <CategoryFormPage
      texts={TEXTS}
      categories={CATEGORIES}
      about={{ reported_kind: kind, reported_id: String(id) }}
    />,
    { title: '举报' },
  );
