import { useNavigate, useRouter } from '@tanstack/react-router';
import { User } from 'lucide-react';
import { useState } from 'react';
import * as m from '#messages';
import { clearLocalProfileCache, disconnectActiveChatGpt } from '../data/profile.ts';
import { useThemePreference } from '../data/theme.ts';
import { IconButton } from './Button.tsx';
import { DropdownMenu, DropdownMenuItem, DropdownMenuLabel, DropdownMenuSeparator } from './Menu.tsx';
import { toast, toastFailure } from './toast.tsx';

export function useSignOut() {
  const router = useRouter();
  const [isSigningOut, setSigningOut] = useState(false);
  async function signOut() {
    if (isSigningOut) return;
    setSigningOut(true);
    try {
      await disconnectActiveChatGpt();
      clearLocalProfileCache();
      await router.navigate({ to: '/' });
      await router.invalidate();
    } catch {
      toast.error(m.auth_signout_err());
    } finally {
      setSigningOut(false);
    }
  }
  return { signOut, isSigningOut };
}

export function AccountMenu({ email, name }: { email: string | null; name: string | null }) {
  const navigate = useNavigate();
  const { theme, setTheme } = useThemePreference();
  const { signOut, isSigningOut } = useSignOut();
  const trigger = (
    <IconButton
      variant="outline"
      label={name || email || m.nav_account()}
      style={{ borderRadius: 'var(--radius-pill)' }}
    >
      <User />
    </IconButton>
  );
  return (
    <DropdownMenu trigger={trigger} align="end">
      <DropdownMenuLabel>
        {name || m.nav_account()}
        {email && <div>{email}</div>}
      </DropdownMenuLabel>
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={() => navigate({ to: '/settings' })}>{m.nav_settings()}</DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuLabel>{m.theme_label()}</DropdownMenuLabel>
      <DropdownMenuItem checked={theme !== 'dark'} onSelect={() => setTheme('light').catch(toastFailure)}>
        {m.theme_light()}
      </DropdownMenuItem>
      <DropdownMenuItem checked={theme === 'dark'} onSelect={() => setTheme('dark').catch(toastFailure)}>
        {m.theme_dark()}
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={() => navigate({ to: '/library' })}>
        {m.nav_open_library()}
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem keepOpen disabled={isSigningOut} onSelect={signOut}>
        {m.desktop_disconnect()}
      </DropdownMenuItem>
    </DropdownMenu>
  );
}
