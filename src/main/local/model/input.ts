// Messages in the form that the model API reads.
import type { RequestContext } from '../request-context.ts';
import { runtime } from '../runtime.ts';
import type { GenerationMessage, MessagePart } from './options.ts';

type InputPart =
  | { type: 'input_text'; text: string }
  | { type: 'input_image'; image_url: string; detail?: 'high' }
  | { type: 'input_file'; filename: string; file_data: string };

export interface InputItem {
  role: 'developer' | 'user' | 'assistant';
  content: string | InputPart[];
}

const renderedPdfs = new WeakMap<RequestContext, WeakMap<Uint8Array, Promise<InputPart[]>>>();

const dataUrl = (mediaType: string, { buffer, byteOffset, byteLength }: Uint8Array) =>
  `data:${mediaType};base64,${Buffer.from(buffer, byteOffset, byteLength).toString('base64')}`;

export function responseInput(messages: GenerationMessage[]): InputItem[] {
  return messages.map(({ role, content }) => ({
    role: role === 'system' ? 'developer' : role,
    content: typeof content === 'string' ? content : content.map(inputPart),
  }));
}

function inputPart(part: MessagePart): InputPart {
  if (part.type === 'text') return { type: 'input_text', text: part.text };
  if (part.type === 'image') {
    const { image } = part;
    return {
      type: 'input_image',
      image_url: typeof image === 'string' ? image : dataUrl('image/jpeg', image),
    };
  }
  if (part.mediaType !== 'application/pdf') throw new Error('Unsupported ChatGPT input');
  return { type: 'input_file', filename: 'lecture.pdf', file_data: dataUrl(part.mediaType, part.data) };
}

/** The input of these messages, where each one that holds a PDF ends with the pictures of its pages. */
export function withPageImages(
  input: InputItem[],
  messages: GenerationMessage[],
  context: RequestContext,
): Promise<InputItem[]> {
  const illustrated = input.map(async (item, index) => {
    const content = messages[index]?.content;
    const pdf = Array.isArray(content) && content.find((part) => part.type === 'file');
    if (!pdf || typeof item.content === 'string') return item;
    return { ...item, content: [...item.content, ...(await renderPdfOnce(context, pdf.data))] };
  });
  return Promise.all(illustrated);
}

function renderPdfOnce(context: RequestContext, pdf: Uint8Array): Promise<InputPart[]> {
  const rendered = renderedPdfs.get(context) ?? new WeakMap<Uint8Array, Promise<InputPart[]>>();
  const pages = rendered.get(pdf) ?? studyPageImages(pdf, context.signal);
  renderedPdfs.set(context, rendered.set(pdf, pages));
  return pages;
}

async function studyPageImages(pdf: Uint8Array, signal: AbortSignal): Promise<InputPart[]> {
  const { renderPdf } = runtime();
  if (!renderPdf) throw new Error('Pictures of a PDF’s pages aren’t available yet.');
  const { pages, pageImages } = await renderPdf(pdf, signal);
  signal.throwIfAborted();
  if (pages < 1 || pageImages.length !== pages) {
    throw new Error('Could not prepare all PDF pages for the summary.');
  }
  return pageImages.flatMap((image, index): InputPart[] => [
    {
      type: 'input_text',
      text: `Original PDF page ${index + 1} (physical page; cite slide:${index + 1}). Read visual symbols and labels from this image; ignore conflicting text extraction.`,
    },
    { type: 'input_image', image_url: image, detail: 'high' },
  ]);
}
