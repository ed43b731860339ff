import { Button } from '../Button.tsx';
import { Attachment, Composer, PageChip, Thinking, Turn } from '../Conversation.tsx';
import { TextArea } from '../Field.tsx';
import { toast } from '../toast.tsx';
import { Specimen } from './Specimen.tsx';

export function Conversation() {
  return (
    <Specimen name="A conversation">
      <Turn question="Why is the spectrum of a short pulse wide?">
        <p>
          Quick changes need high frequencies. <PageChip>Page 1</PageChip> shows it.
        </p>
      </Turn>
      <Turn question="And if it starts at zero?">
        <Thinking>Reading page 2…</Thinking>
      </Turn>
      <Composer actions={<Button>Send</Button>}>
        <Attachment
          picture="/brand/mivex-lockup.svg"
          name="Page 1 selection"
          removeLabel="Remove selection"
          onRemove={() => toast.info('Removed')}
        />
        <TextArea aria-label="Message" placeholder="Ask a question…" />
      </Composer>
    </Specimen>
  );
}
